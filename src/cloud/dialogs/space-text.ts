const UNITS = ['Bytes', 'KB', 'MB', 'GB', 'TB'];

/** So much has to be freed: rounded up. */
export function toSpaceText(bytes: number): string {
  if (bytes <= 0) return '0 Bytes';
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1);
  return `${Math.ceil(bytes / 1024 ** unit)} ${UNITS[unit]}`;
}
