/** Messages to whoever listens at the moment. */
export class MessageStream<Message> {
  private readonly listeners = new Set<(message: Message) => void>();

  get listenerCount(): number {
    return this.listeners.size;
  }

  /** Gives the function that ends it. */
  subscribe(listener: (message: Message) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  next(message: Message): void {
    for (const listener of [...this.listeners]) listener(message);
  }

  /**
   * The first message that `accept` takes; what it throws is the failure. It listens before this returns, and no longer
   * than it waits.
   */
  first(accept: (message: Message) => boolean, timeout: number, timeoutMessage: string): Promise<Message> {
    const answer = new Promise<Message>((resolve, reject) => {
      const end = () => {
        clearTimeout(timer);
        stop();
      };
      const timer = setTimeout(() => {
        end();
        reject(new Error(timeoutMessage));
      }, timeout);
      const stop = this.subscribe(message => {
        try {
          if (!accept(message)) return;
          resolve(message);
        } catch (error) {
          reject(error);
        }
        end();
      });
    });
    // The question may fail before anyone awaits its answer.
    answer.catch(() => {});
    return answer;
  }
}
