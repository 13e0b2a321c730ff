/**
 * Adds metric values behind miles, feet, pounds and °F in the text tokens of posts. One pattern
 * finds number and unit together, then the table supplies the conversion.
 */
const { Plugin } = require("@tavrel/tavrel-plugin");

const UNITS = [
  { pattern: /^(miles?|mi)$/i, convert: (value) => [value * 1.609344, "km"] },
  { pattern: /^(feet|ft)$/i, convert: (value) => [value * 0.3048, "m"] },
  { pattern: /^(pounds?|lbs?)$/i, convert: (value) => [value * 0.45359237, "kg"] },
  { pattern: /^°F$/i, convert: (value) => [((value - 32) * 5) / 9, "°C"] },
];
/**
 * The lookahead keeps a unit from matching at the start of a longer word, as in "5 minutes". Each
 * unit named here needs an entry in `UNITS`, or the lookup fails.
 */
const MEASURE = /(-?\d+(?:\.\d+)?)\s?(miles?|mi|feet|ft|pounds?|lbs?|°F)(?![\p{L}\p{N}])/giu;

function addMetric(text) {
  return text.replace(MEASURE, (measure, value, unit) => {
    const [metric, name] = UNITS.find(({ pattern }) => pattern.test(unit)).convert(Number(value));
    // Two significant digits: "6 feet" gives 1.8288 and so "6 feet (1.8 m)". `Number` undoes the
    // exponent of "1.6e+2", so 100 miles become 160 km.
    return `${measure} (${Number(metric.toPrecision(2))} ${name})`;
  });
}

module.exports.default = class Metric extends Plugin {
  onload() {
    // Links and mentions are tokens of their own and stay as they are.
    this.registerRichTextTransform((tokens) =>
      tokens.map((token) => (token.type === "text" ? { ...token, value: addMetric(token.value) } : token)),
    );
  }
};
