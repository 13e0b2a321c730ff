import type { CSSProperties } from "preact";
import { memo, useSyncExternalStore } from "preact/compat";
import { useEffect } from "preact/hooks";
import { getGlyphOptions } from "./glyph.ts";
import { findIcon, type IconName } from "./ICONS.ts";
import { SPRITE_PREFIX } from "./IconSprite.ts";
import { useIconSprite } from "./IconSpriteProvider.tsx";
import "./Icon.css";

const SIZES = { xs: 8, s: 12, m: 16, l: 20, xl: 24, xxl: 32 };

export type IconSize = keyof typeof SIZES;

export interface IconProps {
  icon?: IconName | (string & {});
  size?: IconSize;
  alt?: string;
  /** What a screen reader says; without it the icon is decoration. */
  title?: string;
  class?: string;
  style?: CSSProperties;
}

function DrawnIcon({ icon, size = "m", alt, title = alt, class: className, style }: IconProps) {
  const sprite = useIconSprite();
  const isLoaded = useSyncExternalStore(sprite.subscribe, () => sprite.isIconLoaded(icon ?? ""));
  const entry = findIcon(icon);

  useEffect(() => {
    if (icon && !sprite.isIconLoaded(icon)) sprite.loadIcon(icon);
  }, [icon, sprite]);

  if (!icon || !entry) return null;
  const { rotate, flip, rtl } = getGlyphOptions(entry);
  const pixels = SIZES[size];
  // Other scripts keep their letters: two titles must never share an id.
  const titleId = `${SPRITE_PREFIX}-title-${icon}-${title?.replace(/[^\u0080-\uffffA-Za-z0-9]/g, "-")}`;
  const transform = [rotate && `rotate(${rotate})`, flip && "scaleX(-1)"].filter(Boolean).join(" ");
  return (
    <span
      class={["icon", className, rtl && "rtl-flip"].filter(Boolean).join(" ")}
      style={{ width: `${pixels}px`, height: `${pixels}px`, ...style }}
      data-icon={icon}
      title={isLoaded ? undefined : title}
    >
      {isLoaded && (
        // biome-ignore lint/a11y/noSvgWithoutTitle: without a title it is decoration and says so
        <svg
          width={pixels}
          height={pixels}
          viewBox="0 0 24 24"
          role={title ? "img" : "presentation"}
          aria-labelledby={title ? titleId : undefined}
          style={transform ? { transform } : undefined}
        >
          {title && <title id={titleId}>{title}</title>}
          <use href={`#${SPRITE_PREFIX}-${icon}`} />
        </svg>
      )}
    </span>
  );
}

/** A pictogram of the registry. Long lists hold many, so only these four members redraw one. */
export const Icon = memo(
  DrawnIcon,
  (before, after) =>
    before.icon === after.icon &&
    before.title === after.title &&
    before.alt === after.alt &&
    before.size === after.size,
);
