import { getLanguage } from "./catalogues.ts";

/**
 * The chosen language for `toLocaleString`. Years, months and digits are those of all other dates and numbers here: some
 * languages would bring a calendar of their own.
 */
export const getIntlLanguage = (): string => `${getLanguage()}-u-ca-gregory-nu-latn`;
