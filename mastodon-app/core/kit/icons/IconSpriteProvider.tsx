/*
 * Keeps one icon store for the tree under the provider and draws what it has loaded as symbols in
 * a single hidden SVG. An icon gets the store through the hook and asks it for a drawing; when
 * that arrives the store calls its listeners, the hidden SVG gains a symbol, and icons refer to it
 * by id.
 */
import { type ComponentChildren, createContext } from "preact";
import { memo, useSyncExternalStore } from "preact/compat";
import { useContext, useState } from "preact/hooks";
import type { Glyph } from "./glyph.ts";
import { IconSprite, SPRITE_PREFIX } from "./IconSprite.ts";

const IconSpriteContext = createContext<IconSprite | undefined>(undefined);

/** The page's icon drawings. They redraw nobody when one more comes: an icon asks for its own. */
export function useIconSprite(): IconSprite {
  const sprite = useContext(IconSpriteContext);
  if (!sprite) throw new Error("useIconSprite must be used within IconSpriteProvider");
  return sprite;
}

/**
 * Memoised on name and glyph, so one more arrival leaves the symbols already in the page alone.
 */
const SpriteSymbol = memo(({ name, glyph }: { name: string; glyph: Glyph }) => (
  <symbol
    id={`${SPRITE_PREFIX}-${name}`}
    viewBox={`0 0 ${glyph.width} ${glyph.height}`}
    dangerouslySetInnerHTML={{ __html: glyph.body }}
  />
));

function SpriteElement({ sprite }: { sprite: IconSprite }) {
  // The store changes its set and record in place, so their identity never signals news; the size
  // does, as it grows with each drawing.
  const count = useSyncExternalStore(sprite.subscribe, () => sprite.loadedIcons.size);
  if (count === 0) return null;
  return (
    <svg aria-hidden="true" style={{ display: "none" }}>
      <defs>
        {Object.entries(sprite.iconData).map(([name, glyph]) => (
          <SpriteSymbol key={name} name={name} glyph={glyph} />
        ))}
      </defs>
    </svg>
  );
}

export function IconSpriteProvider({ children }: { children?: ComponentChildren }) {
  // The initialiser runs once per mounted provider, so redraws keep the same store and its
  // drawings.
  const [sprite] = useState(() => new IconSprite());
  return (
    <IconSpriteContext.Provider value={sprite}>
      {children}
      <SpriteElement sprite={sprite} />
    </IconSpriteContext.Provider>
  );
}
