/* The measures of a cell, as in table_sheet.module.css, where all of them grow with the text size. */

/** What a cell has left and right of its text, together. */
export const padding = 20;
export const lineHeight = 20;
export const fontSize = 14;
