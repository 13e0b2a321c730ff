import { type Glyph, getGlyphLoader } from "./glyph.ts";
import { findIcon } from "./ICONS.ts";

export const SPRITE_PREFIX = "sprite-icon";

/** The drawings fetched so far. Each stands in the page once, however many icons show it. */
export class IconSprite {
  /** Names, in the order in which their drawings came. */
  readonly loadedIcons = new Set<string>();
  readonly iconData: Record<string, Glyph> = {};
  readonly #listeners = new Set<() => void>();

  isIconLoaded = (name: string): boolean => this.loadedIcons.has(name);

  /** A failure leaves the icon empty; the next one of that name that is shown asks again. */
  loadIcon = async (name: string): Promise<void> => {
    const entry = findIcon(name);
    if (!entry || this.loadedIcons.has(name)) return;
    const module = await getGlyphLoader(entry)().catch(() => undefined);
    if (!module || this.loadedIcons.has(name)) return;
    this.iconData[name] = module.glyph;
    this.loadedIcons.add(name);
    for (const listener of this.#listeners) listener();
  };

  /** Calls back whenever another drawing has come; returns what ends it. */
  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };
}
