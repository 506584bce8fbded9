/** Milliseconds; longer than an attempt to connect a machine takes. */
const ATTEMPT = 20_000;

/** Which views have spoken with which machine: one that gives up mustn't take the connection from another. */
export class Speakers {
  private readonly heard = new Map<string, Map<string, number>>();

  hear(connectIdentity: string, viewId: string): void {
    const views = this.heard.get(connectIdentity) ?? new Map<string, number>();
    this.heard.set(connectIdentity, views.set(viewId, performance.now()));
  }

  /** Whether it was the last one. */
  leave(connectIdentity: string, viewId: string): boolean {
    const views = this.heard.get(connectIdentity);
    views?.delete(viewId);
    return ![...(views?.values() ?? [])].some(moment => performance.now() - moment < ATTEMPT);
  }
}
