export type FormFactor = 'phone' | 'pad';

export function resolve({ width, height }: { width: number; height: number }): FormFactor {
  return Math.min(width, height) >= 600 ? 'pad' : 'phone';
}
