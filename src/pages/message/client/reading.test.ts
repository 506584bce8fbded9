/*
 * Checks the pure helpers of the message client: reading a message from outside, labelling its
 * time and signing a registration. Inputs and expected results are fixed, so no service or running
 * clock is involved.
 */
import { expect, it } from 'vitest';
import { formatMessageTime } from './format-message-time';
import { signParameters } from './message-requests';
import { readOnlineMessage } from './read-online-message';

// Each bad field takes another route to undefined: an object instead of text, two schemes other
// than http, and an action name that isn't listed.
it('takes from a message only what it may set off', () => {
  const record = readOnlineMessage({
    uuid: 'a',
    title: { toString: () => 'no text' },
    link: 'javascript:alert(1)',
    icon: 'file:///etc/passwd',
    viewDetailEvent: { name: 'QuitApp', payload: 1 },
    isModal: 1,
    modal: { buttons: [{ title: 'Go', link: 'data:text/html,x', events: { name: 'viewSoftwareUpdateResult' } }, null] },
  });
  expect(record).toMatchObject({ uuid: 'a', isModal: true, status: 'unread', notifyStatus: 'not', openTime: 'now' });
  expect([record?.title, record?.link, record?.icon, record?.viewDetailEvent]).toEqual(Array(4).fill(undefined));
  // The second entry, null, must not make reading fail; the first keeps its action though its link
  // is dropped.
  const [button] = record!.modal!.buttons!;
  expect([button?.title, button?.link, button?.events?.name]).toEqual(['Go', undefined, 'viewSoftwareUpdateResult']);
  expect(readOnlineMessage({ title: 'nameless' })).toBeUndefined();
});

it.each([
  [new Date(2026, 4, 5, 0, 0), '00:00'],
  [new Date(2026, 4, 6, 9, 5), '09:05'],
  [new Date(2026, 4, 4, 23, 59), 'Yesterday 23:59'],
  [new Date(2026, 4, 3, 23, 59), '2026/05/03 23:59'],
])('shows %s as "%s"', (time, label) => {
  // The formatter takes seconds, hence the division. "Now" is 14:00 on 5 May 2026, since months
  // count from 0; the cases lie around the midnights where the label changes.
  expect(formatMessageTime(time.getTime() / 1000, 'Yesterday', new Date(2026, 4, 5, 14))).toBe(label);
});

it('signs lists as the service rebuilds them', () => {
  // The names are given unsorted and must come out sorted, while the values keep their order
  // "b,a". An empty list still leaves "devicesSn=" in the text.
  const keys = { appKey: 'app', secureKey: 'secret' };
  // The digest of "devices=b,a&devicesSn=,1700000000,app,secret".
  expect(signParameters({ devicesSn: [], devices: ['b', 'a'] }, 1700000000, keys)).toBe(
    'acc778b86517c288265519b24807b131',
  );
});
