import * as FailText from '../../../core/fail_text';

/** How something went that the member has asked for, in words for them. */
export interface ArchiveOutcome {
  readonly message: string;
  readonly failed: boolean;
}

export function done(message: string): ArchiveOutcome {
  return { message, failed: false };
}

/** In the server's words where it has given any. */
export function failure(error: unknown, otherwise: string): ArchiveOutcome {
  const message = FailText.wordsOf(error) ?? otherwise;
  return { message, failed: true };
}
