import { HttpError, type Visit } from '../http/visit';
import type { Account, Accounts } from './Accounts';
import { isSameProof, md5, type Nonces } from './digest';

/** The account that the request proves to be from; HTTP Digest with MD5 and qop "auth". */
export function accountOf(visit: Visit, accounts: Accounts, nonces: Nonces): Account {
  const realm = visit.query.get('realm') ?? '';
  const proof = fieldsOf(visit.request.headers.authorization ?? '');
  const account = accounts.find(`${proof.username}@${realm}`.toLowerCase());
  if (
    account &&
    nonces.spend(proof.nonce ?? '') &&
    isSameProof(proof.response ?? '', expected(visit, account, proof))
  ) {
    return account;
  }
  throw new HttpError(401, 'Wrong account or password', {
    'WWW-Authenticate': `Digest realm="${realm.replaceAll(/[^\w.-]/g, '')}", nonce="${nonces.issue()}", algorithm=MD5, qop="auth"`,
  });
}

function expected({ method, target }: Visit, account: Account, { nonce, nc, cnonce }: Fields): string {
  return md5([account.password_hash, nonce, nc, cnonce, 'auth', md5(`${method}:${target}`)].join(':'));
}

type Fields = Record<string, string | undefined>;

function fieldsOf(authorization: string): Fields {
  const pairs = authorization.matchAll(/(\w+)=(?:"([^"]*)"|([^\s,]+))/g);
  return Object.fromEntries([...pairs].map(([, name, quoted, plain]) => [name, quoted ?? plain]));
}
