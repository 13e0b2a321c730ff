/** Those that people write today, beside Latin, Greek and Cyrillic. Chinese and Japanese ones take turns within a word. */
const SCRIPTS = [
  ..."Adlm Arab Armn Bali Beng Cakm Cans Cham Cher Deva Ethi Geor Gujr Guru Hang Hebr".split(" "),
  ..."Java Khmr Knda Lana Laoo Lisu Mlym Mong Mtei Mymr Nkoo Olck Orya Osge Rohg Sinh".split(" "),
  ..."Sund Syrc Tale Talu Taml Tavt Telu Tfng Thaa Thai Tibt Vaii Yiii".split(" "),
].map((name) => `\\p{sc=${name}}`);
SCRIPTS.push("\\p{sc=Hani}\\p{sc=Hira}\\p{sc=Kana}\\p{sc=Bopo}");

/**
 * Passages in a script for which a device may have no font: the browser then searches for each one anew, also when it only
 * lays them out again. Where scripts take turns letter by letter, that is much more than a text of this length takes else.
 */
export const PASSAGE = new RegExp(
  [
    ...SCRIPTS.map((script) => `[${script}][${script}\\p{sc=Zyyy}\\P{L}]*`),
    "(?![\\p{sc=Latn}\\p{sc=Grek}\\p{sc=Cyrl}\\p{sc=Zyyy}])\\p{L}",
  ].join("|"),
  "gu",
);
