/*
 * Turns photos of the phone book into local pictures of one account. A loop over the contacts
 * filters out those that can't or needn't get one; for the others the photo is read, hashed,
 * encoded and written to a file before it enters the index. Two notes spare repeated work:
 * phonebookSeen has the photo value last tried for a contact, and the index has hashes of the
 * content. New entries aren't pending, so whether they go to the server is decided elsewhere.
 */
import { phone } from '../../platform/phone';
import type { AccountPictures } from './AccountPictures';
import { type AvatarLocalEntry, isPicture } from './avatarIndex';
import { readablePhoto, safeFileName, sourceHash, validName } from './pictureNames';
import type { AvatarContact } from './types';

/** Makes pictures of the phone book's photos, for contacts that the server has. Each photo is looked at once. */
export async function takePhoneBookPhotos(pictures: AccountPictures, onServer: ReadonlySet<string>): Promise<void> {
  const { owner } = pictures;
  if (!owner.hooks.readPhoto || !owner.hooks.encodePhoto) return;
  let [taken, unreadable] = [0, 0];
  for (const contact of pictures.contacts()) {
    if (!pictures.lasts) return;
    if (!isWanted(pictures, contact, onServer)) continue;
    // Noted before the photo is read, so that an unreadable one isn't tried again as long as this
    // note stands.
    pictures.phonebookSeen.set(contact.id, contact.photo);
    const outcome = await take(pictures, contact);
    if (outcome === 'unreadable') unreadable += 1;
    if (outcome !== 'taken') continue;
    taken += 1;
    await new Promise<void>((goOn) => void phone.timers.after(0, goOn)); // encoding holds up the screen
  }
  if (taken + unreadable === 0 || !pictures.lasts) return;
  await pictures.folder.save();
  const rest = unreadable > 0 ? `, ${unreadable} unreadable` : '';
  owner.log(`Phonebook photos for ${pictures.account}: ${taken} taken in${rest}`);
}

function isWanted(
  { account, index, phonebookSeen }: AccountPictures,
  { id, photo, remote_id, uri }: AvatarContact,
  onServer: ReadonlySet<string>,
): boolean {
  if (!id || !readablePhoto(photo) || !validName(remote_id) || !onServer.has(remote_id)) return false;
  return uri.toLowerCase() !== account && isFree(index.local.get(id)) && phonebookSeen.get(id) !== photo;
}

/** What the user has chosen stays, and so does what is on its way. */
const isFree = (entry: AvatarLocalEntry | undefined): boolean =>
  !entry || (isPicture(entry) && entry.source === 'phonebook' && !entry.pending);

async function take(
  pictures: AccountPictures,
  { id, photo }: AvatarContact,
): Promise<'taken' | 'known' | 'unreadable'> {
  const { folder, index, owner } = pictures;
  const data = await pictures.readPhoto(photo);
  if (!data) return 'unreadable';
  const srcHash = sourceHash(data);
  const known = index.local.get(id);
  // The same photo can turn up under another photo value. Its hash gives it away, either from an
  // earlier decision or from the picture that was made of it.
  if (index.state.phonebook.get(id) === srcHash || (isPicture(known) && known.srcHash === srcHash)) return 'known';
  const encoded = encode(owner.hooks.encodePhoto!, data);
  if (!encoded) return 'unreadable';
  const setAt = pictures.time();
  const file = `phonebook-${safeFileName(id)}-${setAt}.jpg`;
  await folder.write(file, encoded);
  // The write gave others time to act, so the account and the entry are both checked once more
  // before the index is touched.
  if (!pictures.lasts) return 'known';
  if (!isFree(index.local.get(id))) {
    folder.discard(file); // the user was faster
    return 'known';
  }
  pictures.setLocal(id, { file, userSet: true, source: 'phonebook', srcHash, pending: false, setAt });
  return 'taken';
}

function encode(encodePhoto: (base64: string) => string, data: string): string | null {
  try {
    // An empty result counts as a failure too, so no empty file gets written.
    return encodePhoto(data) || null;
  } catch {
    return null;
  }
}
