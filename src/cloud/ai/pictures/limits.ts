/** In pixels: the service takes no larger pictures. */
export const LARGEST_SIDE = 2048;
/** Credits for one picture. */
export const REQUIRED_CREDITS = 6;
