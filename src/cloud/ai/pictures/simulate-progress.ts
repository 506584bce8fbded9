/** The service tells no percentage: it climbs below 99 for nine reports, and then waits. */
export function simulateProgress(random = Math.random): () => number {
  let [progress, reports] = [0, 0];
  return () => {
    reports++;
    if (reports === 1) progress = Math.floor(40 * random());
    else if (reports < 10) progress += Math.floor((random() * (98 - progress)) / (10 - reports)) + 1;
    return (progress = Math.min(progress, 98));
  };
}
