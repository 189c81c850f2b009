import { givenName } from '../foundation/givenName';
import type { IdentityLike } from './types';

export class Identity implements IdentityLike {
  readonly uri: string;
  readonly displayName: string;

  constructor(uri: string, displayName = '') {
    this.uri = uri;
    this.displayName = givenName(displayName);
  }

  get _uri(): string {
    return this.uri;
  }

  get _displayName(): string {
    return this.displayName;
  }

  toString(): string {
    return this.displayName ? `${this.displayName} <${this.uri}>` : this.uri;
  }
}
