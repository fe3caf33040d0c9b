/**
 * For the field of a provider's key. It is hidden like a password, but is none of a website's: the name of one-time
 * codes is the one under which browsers neither fill a password in nor offer to store it.
 */
export const secretField = {
  secret: true,
  canReveal: true,
  mono: true,
  autoComplete: 'one-time-code',
} as const;
