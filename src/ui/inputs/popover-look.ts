/** The dark look that every tip of the interface shares. */
export const popoverDark = {
  class: 'kvx-popover-dark',
  style: { maxWidth: '296px', padding: '8px' },
  themeOverrides: { color: 'rgb(26 26 30 / 96%)', textColor: '#f7f9fb', fontSize: '12px' },
};
