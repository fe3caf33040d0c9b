/* The measures of a cell, as in table_sheet.module.css. */

/** What a cell has left and right of its text, together. */
export const padding = 20;
export const lineHeight = 20;
export const fontSize = 14;
