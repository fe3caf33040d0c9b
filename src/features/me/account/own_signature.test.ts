import { expect, test } from 'vitest';
import { OwnSignature } from './own_signature';

test('a late answer does not undo what was saved; a failed one can be asked for again', async () => {
  const answers = [Promise.reject(new Error('cut')), Promise.resolve('旧的')];
  const signature = new OwnSignature(() => answers.shift() ?? Promise.resolve(''));
  await signature.load();
  expect(signature.value).toBeUndefined();
  const loading = signature.load();
  signature.value = '新的';
  await loading;
  expect(signature.value).toBe('新的');
});
