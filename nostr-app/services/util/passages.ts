/** Those that people write today, beside Latin, Greek and Cyrillic. Chinese and Japanese ones take turns within a word. */
const SCRIPTS = [
  ..."Adlm Arab Armn Bali Beng Cakm Cans Cham Cher Deva Ethi Geor Gujr Guru Hang Hebr".split(" "),
  ..."Java Khmr Knda Lana Laoo Lisu Mlym Mong Mtei Mymr Nkoo Olck Orya Osge Rohg Sinh".split(" "),
  ..."Sund Syrc Tale Talu Taml Tavt Telu Tfng Thaa Thai Tibt Vaii Yiii".split(" "),
].map((name) => `\\p{sc=${name}}`);
SCRIPTS.push("\\p{sc=Hani}\\p{sc=Hira}\\p{sc=Kana}\\p{sc=Bopo}");

const createSignPattern = (scripts: string[]) => new RegExp(`[${scripts.join("")}]`, "u");

const createPassagePattern = (scripts: string[]) =>
  new RegExp(
    [
      ...scripts.map((script) => `[${script}][${script}\\p{sc=Zyyy}\\P{L}]*`),
      "(?![\\p{sc=Latn}\\p{sc=Grek}\\p{sc=Cyrl}\\p{sc=Zyyy}])\\p{L}",
    ].join("|"),
    "gu",
  );

/** With each script more the browser prepares the whole pattern anew; after so many the others come all at once. */
const MOST_ONE_BY_ONE = 8;

let known: string[] = [];
let unknownSign = createSignPattern(SCRIPTS);
let pattern = createPassagePattern(known);

/**
 * A pattern for the passages of `text` in a script for which a device may have no font: the browser then searches for each
 * one anew, also when it only lays them out again. Where scripts take turns letter by letter, that is much more than a text
 * of this length takes else.
 *
 * It is for this text only: it may lack scripts that no text has held yet. To prepare one for all of them takes the
 * browser a tenth of a second, and the first notes would wait for it.
 */
export function getPassagePattern(text: string): RegExp {
  if (unknownSign.test(text)) {
    const met = SCRIPTS.filter((script) => known.includes(script) || createSignPattern([script]).test(text));
    known = met.length > MOST_ONE_BY_ONE ? SCRIPTS : met;
    unknownSign = createSignPattern(SCRIPTS.filter((script) => !known.includes(script)));
    pattern = createPassagePattern(known);
  }
  return pattern;
}
