/** The process that looks for machines. */

interface Task {
  type: string;
  eventKey: string;
  reqId: string;
}

type Found = (info: { version?: string }) => void;

/** How to look for each kind of connection; none can be reached yet. */
const searches: Record<string, (found: Found) => Promise<unknown[]>> = {
  usb: async () => [],
  localNet: async () => [],
  eth: async () => [],
};

process.on('message', async ({ type, eventKey, reqId }: Task) => {
  const search = Object.hasOwn(searches, type) ? searches[type] : undefined;
  if (!search) {
    console.log('=> Discover type not found.');
    process.send?.({ reqId });
    return;
  }
  try {
    const data = await search(info => info.version && process.send?.({ eventKey, info }));
    process.send?.({ data, reqId });
  } catch (error) {
    process.send?.({ reqId, error: error instanceof Error ? error.message : String(error) });
  }
});
process.on('disconnect', () => process.exit());
