/** Why a picture cannot be used, in a text for the member. */
export class AvatarCropError extends Error {
  override readonly name = 'AvatarCropError';
}
