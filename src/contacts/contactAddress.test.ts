import { expect, test } from 'vitest';
import { contactAddress, nameFromAddress } from './contactAddress';

test.each([
  [' Bob ', 'bob@alpha.test'],
  ['Mary@Beta.test', 'mary@beta.test'],
  ['+31 20 765', '+31 20 765'],
  ['0031207654321@alpha.test', '+31207654321'],
  ['tel:+31-20-765-43-21', '+31207654321'],
  ['https://alpha.test/call/Alice', 'alice@alpha.test'],
  ['*@beta.test', '*@beta.test'],
  ['constructor', 'constructor@alpha.test'],
  ['two words', null],
  ['<script>alert(1)</script>@beta.test', null],
  ['  ', null],
])('%s is kept as %s', (typed, address) => expect(contactAddress(typed, 'alpha.test')).toBe(address));

test.each([
  ['mary-ann.o_neil@alpha.test', 'Mary Ann O Neil'],
  ['+31207654321', '+31207654321'],
  ['...@alpha.test', '...'],
])('%s is called %s until somebody tells a name', (address, name) => expect(nameFromAddress(address)).toBe(name));
