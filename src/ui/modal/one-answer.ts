/**
 * A button of a question counts once: further clicks are ignored while its handler is busy, and after it, unless it
 * answered false and the question stays.
 */
export function oneAnswer<Args extends unknown[]>(handler?: (...args: Args) => unknown) {
  let isAnswered = false;
  return async (...args: Args): Promise<unknown> => {
    if (isAnswered) return false;
    isAnswered = true;
    try {
      const answer = await handler?.(...args);
      isAnswered = answer !== false;
      return answer;
    } catch (error) {
      isAnswered = false;
      throw error;
    }
  };
}
