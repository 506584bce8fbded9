const draw = (content: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="56" height="56" viewBox="0 0 56 56"><rect width="56" height="56" fill="#f7f8fa"/>${content}</svg>`,
  )}`;

/** Stands for the picture without a filter. */
export const ORIGIN_IMAGE = draw(
  '<g fill="none" stroke="#7f8084" stroke-width="2"><circle cx="28" cy="28" r="13"/><path d="M19 37 37 19"/></g>',
);
/** Stands for a style that isn't known yet. */
const PLACEHOLDER_IMAGE = draw('<path fill="#e8e9ec" d="m10 42 12-16 8 10 6-7 10 13z"/>');

export const PLACEHOLDER_PREFIX = 'placeHolder-';
export const placeholders = Array.from({ length: 11 }, (_, i) => ({
  value: `${PLACEHOLDER_PREFIX}${i}`,
  image: PLACEHOLDER_IMAGE,
}));
