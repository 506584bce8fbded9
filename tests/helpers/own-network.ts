/**
 * The first three numbers of the machines' addresses. Tests of other checkouts run at the same time, and each looks only
 * at its own network.
 */
export const network = `127.${100 + ((process.pid >> 8) % 150)}.${process.pid & 255}`;
