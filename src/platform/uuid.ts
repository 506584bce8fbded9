/**
 * Accepts UUIDs of versions 1 to 5, and the nil one, whose version digit is 0.
 */
const UUID = /^[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i;
const NIL = '00000000-0000-0000-0000-000000000000';

export function validate(text: unknown): boolean {
  return typeof text === 'string' && (UUID.test(text) || text === NIL);
}
