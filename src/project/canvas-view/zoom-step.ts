/** The scale that the next press of a zoom button gives. */
export const nextZoom = (scaled: number, zoomIn: boolean): number => {
  const step = (zoomIn ? scaled >= 10 : scaled > 10) ? 2 : 0.25;
  return scaled + (zoomIn ? step : -step);
};
