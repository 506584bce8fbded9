/** The guide lies over the page, and what a step is about over the guide. */
export const HighLightZIndex = 5000;
export const ModalZIndex = 5001;
export const TooltipsZIndex = 5002;

/** Lifts an element above the guide's cover and keeps it usable. */
export const RAISED = 'guide-active-element';
