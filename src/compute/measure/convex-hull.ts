/**
 * Moves the corners of the hull to the front of a list x0, y0, x1, y1, …, in their order around it, and gives their
 * number.
 */
export const convexHull = (points: Float64Array, count: number): number => {
  const order = Array.from({ length: count }, (_, at) => [points[2 * at], points[2 * at + 1]] as const);
  order.sort((a, b) => a[0] - b[0] || a[1] - b[1]);
  const hull: (readonly [number, number])[] = [];
  const walk = (places: (readonly [number, number])[]) => {
    const start = hull.length;
    for (const [x, y] of places) {
      while (hull.length > start + 1) {
        const [ax, ay] = hull.at(-2)!;
        const [bx, by] = hull.at(-1)!;
        if ((bx - ax) * (y - ay) - (by - ay) * (x - ax) > 0) break;
        hull.pop();
      }
      const last = hull.at(-1);
      if (last?.[0] !== x || last[1] !== y) hull.push([x, y]);
    }
    // Where one half ends, the other begins.
    if (hull.length > start + 1) hull.pop();
  };
  walk(order);
  walk(order.reverse());
  hull.forEach(([x, y], at) => points.set([x, y], 2 * at));
  return hull.length;
};
