export const schema = `
create table if not exists accounts (
  address text primary key,
  password_hash text not null,
  display_name text not null default '',
  email text not null default '',
  caller_id text not null default '',
  public_key text,
  delete_request text -- JSON
) without rowid;

create table if not exists pstn (
  account text primary key,
  settings text not null -- JSON
) without rowid;

create table if not exists devices (
  account text not null,
  device_id text not null,
  heard integer not null, -- stamp of the last state report that surely reached it
  primary key (account, device_id)
) without rowid;

create table if not exists push_tokens (
  token text primary key,
  account text not null,
  device_id text not null,
  takes text not null -- "calls", "messages" or "all"
) without rowid;
create index if not exists push_tokens_device on push_tokens (account, device_id);

create table if not exists pushes (
  id text primary key,
  account text not null,
  device_id text not null,
  at integer not null,
  data text not null -- JSON
);
create index if not exists pushes_device on pushes (account, device_id);

create table if not exists messages (
  stamp integer primary key,
  id text not null,
  sender text not null,
  receiver text not null,
  sent_at integer not null, -- by the sender's clock
  state text not null,
  reported integer, -- stamp of the receiver's last report
  expires integer,
  body text not null, -- the message as it travels, JSON; empty once no journal holds it
  unique (id, sender)
);
create index if not exists messages_reported on messages (sender, reported) where reported is not null;
create index if not exists messages_expires on messages (expires) where expires is not null;

create table if not exists journal (
  account text not null,
  stamp integer not null, -- of the message
  peer text not null, -- the other side of the conversation; empty for what was done to a conversation
  primary key (account, stamp)
) without rowid;
create index if not exists journal_peer on journal (account, peer);
create index if not exists journal_stamp on journal (stamp);
create trigger if not exists nobody_holds_it after delete on journal
when not exists (select 1 from journal where stamp = old.stamp)
begin
  update messages set body = '' where stamp = old.stamp;
end;

create table if not exists escrow (
  account text primary key,
  data text not null,
  etag text not null
) without rowid;

create table if not exists books (
  account text primary key,
  first integer not null -- version of the book when it was empty
) without rowid;

create table if not exists book (
  account text not null,
  kind text not null, -- "contact" or "group"
  id text not null,
  version integer not null, -- stamp of the last change
  device text not null, -- that made it
  name text not null,
  body text, -- JSON; null once it is removed
  primary key (account, kind, id)
) without rowid;
create index if not exists book_version on book (account, version);

create table if not exists pictures (
  account text not null,
  contact text not null,
  version integer not null, -- stamp of the last change
  data text, -- base64; null once it is removed
  etag text not null,
  size integer not null, -- bytes
  content_type text not null,
  device_id text not null, -- that made it
  modified integer not null,
  primary key (account, contact)
);

create table if not exists calls (
  account text not null, -- in whose history it stands
  list text not null, -- "placed" or "received"
  call_id text not null,
  remote_party text not null,
  display_name text not null,
  started integer not null,
  seconds integer not null, -- since the answer
  has_video integer not null,
  primary key (account, list, call_id)
) without rowid;
create index if not exists calls_started on calls (account, list, started);

create table if not exists call_reports (
  call_id text primary key,
  steps text not null, -- JSON
  summary text -- JSON; null when nobody answered
) without rowid;

create table if not exists call_links (
  id text primary key,
  account text not null,
  name text not null,
  token text not null unique,
  created integer not null,
  expires integer not null,
  calls integer not null default 0,
  last_call integer
) without rowid;
create index if not exists call_links_account on call_links (account);

create table if not exists files (
  sender text not null,
  transfer_id text not null,
  receiver text not null,
  filename text not null,
  stored_as text not null unique,
  size integer not null,
  until integer not null,
  primary key (sender, transfer_id)
) without rowid;
`;
