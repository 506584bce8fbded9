/** In page storage: the guide to codes on materials has been read. */
export const GUIDE_KEY = 'hasMaterialQrGuide';
