/*
 * Resolves the reads by hand, in an order of its own, to show that a late answer doesn't replace
 * newer text.
 */
import { expect, test } from 'vitest';
import { OwnSignature } from './own_signature';

test('the signature ends as it was changed last, in whatever order answers come', async () => {
  // Each read leaves its resolver here, in the order of asking.
  const answers: ((text: string) => void)[] = [];
  const signature = new OwnSignature(() => new Promise((resolve) => answers.push(resolve)));
  const loads = [signature.load(), signature.load()];
  answers[1]?.('另一台写的');
  await loads[1];
  answers[0]?.('旧的');
  await loads[0];
  expect(signature.value).toBe('另一台写的');

  const late = signature.load();
  // This change takes turn 4 while the open read holds turn 3, so its answer is dropped.
  signature.change('新的');
  answers[2]?.('另一台写的');
  await late;
  expect(signature.value).toBe('新的');
});
