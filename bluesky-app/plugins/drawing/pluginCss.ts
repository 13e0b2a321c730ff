import { assertSafeCssValue, decodeCssEscapes, hidesTyping } from "./cssValues.ts";

const REFUSED_RULES: Record<string, string> = {
  CSSImportRule: "@import not allowed",
  CSSFontFaceRule: "@font-face not allowed",
  CSSNamespaceRule: "@namespace not allowed",
};
/** Of these the declarations and the rules inside are looked at; their heads load nothing. */
const KNOWN_RULES = new Set([
  "CSSStyleRule",
  "CSSNestedDeclarations",
  "CSSPageRule",
  "CSSKeyframesRule",
  "CSSKeyframeRule",
  "CSSMediaRule",
  "CSSSupportsRule",
  "CSSLayerBlockRule",
  "CSSLayerStatementRule",
  "CSSContainerRule",
  "CSSScopeRule",
  "CSSStartingStyleRule",
]);

function checkDeclarations(style: CSSStyleDeclaration): void {
  for (const property of style) {
    if (hidesTyping(property)) throw new Error(`${property} not allowed`);
    assertSafeCssValue(property, style.getPropertyValue(property));
  }
  // Values with variables in them read as empty one by one, and keep their escapes.
  assertSafeCssValue("declarations", decodeCssEscapes(style.cssText));
}

function walk(rules: CSSRuleList): void {
  for (const rule of rules) {
    const kind = rule.constructor.name;
    const refusal = REFUSED_RULES[kind];
    if (refusal) throw new Error(refusal);
    if (!KNOWN_RULES.has(kind)) {
      const [name = "rule"] = rule.cssText.match(/^@[\w-]+/) ?? [];
      assertSafeCssValue(name, decodeCssEscapes(rule.cssText));
    }
    if ("style" in rule && rule.style instanceof CSSStyleDeclaration) checkDeclarations(rule.style);
    if ("cssRules" in rule && rule.cssRules instanceof CSSRuleList) walk(rule.cssRules);
  }
}

/** The parsed sheet, or a failure when any of it could load something from outside. */
export function validatePluginCss(cssText: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(cssText);
  walk(sheet.cssRules);
  return sheet;
}
