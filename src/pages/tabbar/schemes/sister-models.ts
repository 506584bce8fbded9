/** Two models under one name: the user sees the first, and what is set for that holds for the other as well. */
export const SHOWN_SISTER = 'MarloZenth';
export const HIDDEN_SISTER = 'KM520';
