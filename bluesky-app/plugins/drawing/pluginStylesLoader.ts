import { Holds } from "../../core/utils.ts";
import { buildFontFaceRule, type FontDescriptor, validateFonts } from "./fontFaces.ts";
import { validatePluginCss } from "./pluginCss.ts";

/** All sheets of all plugins that the page uses. */
const adoptedSheets = new Set<CSSStyleSheet>();
const holds = new Holds((isHeld) => {
  for (const sheet of adoptedSheets) sheet.disabled = isHeld;
});

function adopt(sheet: CSSStyleSheet): void {
  sheet.disabled = holds.isHeld;
  adoptedSheets.add(sheet);
  document.adoptedStyleSheets.push(sheet);
}

function discard(sheets: readonly CSSStyleSheet[]): void {
  if (sheets.length === 0) return;
  for (const sheet of sheets) adoptedSheets.delete(sheet);
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => !sheets.includes(sheet));
}

/**
 * Takes the styles and fonts of all plugins out of effect until the function that it returns is called. A plugin could
 * hide or reword a question that the user is asked about it.
 */
export const holdPluginStyles = (): (() => void) => holds.take();

type SnippetId = string | number;

/** Every further sheet makes each drawing of the page slower; a plugin may never take its old ones away. */
const MOST_SNIPPETS = 500;

/** What plugins do to the look of the client. It goes with them. */
export class PluginStylesLoader {
  readonly _manifestSheets = new Map<string, CSSStyleSheet>();
  readonly _snippetSheets = new Map<string, Map<SnippetId, CSSStyleSheet>>();
  readonly _fontSheets = new Map<string, CSSStyleSheet>();
  readonly _fontUrls = new Map<string, string[]>();

  /** Fails when the styles could load anything; the plugin then has none. */
  mount(pluginId: string, cssText: string): void {
    this.#unmountManifestSheet(pluginId);
    const sheet = validatePluginCss(cssText);
    adopt(sheet);
    this._manifestSheets.set(pluginId, sheet);
  }

  #unmountManifestSheet(pluginId: string): void {
    const sheet = this._manifestSheets.get(pluginId);
    if (sheet) discard([sheet]);
    this._manifestSheets.delete(pluginId);
  }

  /** Takes away everything of the plugin. */
  unmount(pluginId: string): void {
    this.#unmountManifestSheet(pluginId);
    discard([...(this._snippetSheets.get(pluginId)?.values() ?? [])]);
    this._snippetSheets.delete(pluginId);
    this.#unmountFonts(pluginId);
  }

  /** Fails like `mount`, but what the plugin had under this id then stays. */
  mountSnippet(pluginId: string, snippetId: SnippetId, cssText: string): void {
    const sheet = validatePluginCss(cssText);
    const snippets = this._snippetSheets.get(pluginId) ?? new Map<SnippetId, CSSStyleSheet>();
    this._snippetSheets.set(pluginId, snippets);
    const previous = snippets.get(snippetId);
    if (previous) discard([previous]);
    // Now it is the newest one.
    snippets.delete(snippetId);
    const [oldestId] = snippets.keys();
    if (snippets.size >= MOST_SNIPPETS && oldestId !== undefined) this.unmountSnippet(pluginId, oldestId);
    adopt(sheet);
    snippets.set(snippetId, sheet);
  }

  unmountSnippet(pluginId: string, snippetId: SnippetId): void {
    const snippets = this._snippetSheets.get(pluginId);
    const sheet = snippets?.get(snippetId);
    if (!snippets || !sheet) return;
    discard([sheet]);
    snippets.delete(snippetId);
    if (snippets.size === 0) this._snippetSheets.delete(pluginId);
  }

  /** Takes the place of the fonts that the plugin has; they stay when one of the new ones is refused. */
  mountFonts(pluginId: string, fonts: readonly FontDescriptor[] = []): void {
    validateFonts(fonts);
    this.#unmountFonts(pluginId);
    if (fonts.length === 0) return;
    const faces = fonts.map((font) => ({ font, url: URL.createObjectURL(font.blob) }));
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(faces.map(({ font, url }) => buildFontFaceRule(font, url)).join("\n"));
    adopt(sheet);
    this._fontSheets.set(pluginId, sheet);
    this._fontUrls.set(
      pluginId,
      faces.map(({ url }) => url),
    );
  }

  #unmountFonts(pluginId: string): void {
    const sheet = this._fontSheets.get(pluginId);
    if (sheet) discard([sheet]);
    for (const url of this._fontUrls.get(pluginId) ?? []) URL.revokeObjectURL(url);
    this._fontSheets.delete(pluginId);
    this._fontUrls.delete(pluginId);
  }
}
