/*
 * An explicit type outranks the id's prefix; with an unknown one such as "robot", the prefix
 * decides.
 */
import { expect, test } from 'vitest';
import { identityOf } from './chat_card_identity';

test.each([
  ['agent_1', undefined, 'agent'],
  ['agent_1', 'user', 'human'],
  ['usr_1', undefined, 'human'],
  ['other', 'agent', 'agent'],
  ['other', 'robot', 'neutral'],
])('%s of type %s is %s', (id, type, identity) => expect(identityOf(id, type)).toBe(identity));
