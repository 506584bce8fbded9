/** The pages of account services that sign the user in, and may open in a window of their own. */
export const isSignInAddress = (address: string): boolean =>
  /^(https:\/\/|http:\/\/(localhost|127\.0\.0\.1|\[::1\])[:/])[^?#]*oauth\/.*\/auth/.test(address);
