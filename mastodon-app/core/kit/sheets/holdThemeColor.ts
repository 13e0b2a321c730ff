type GetColor = () => string;

const holders: GetColor[] = [];
const prefersDark = matchMedia("(prefers-color-scheme: dark)");

/** The browser's bars take the colour of the meta element that has the name; the page's theme decides which one has it. */
function isInUse(meta: HTMLMetaElement): boolean {
  return meta.name === "theme-color" && (!meta.media || matchMedia(meta.media).matches);
}

function getOwnColor({ dataset }: HTMLMetaElement): string | undefined {
  if (dataset.themeSetting !== "manual") return dataset.content;
  return document.documentElement.classList.contains("is-dark")
    ? dataset.themeDarkColor
    : dataset.themeLightColor;
}

function showThemeColor(): void {
  const color = holders.at(-1)?.().trim();
  for (const meta of document.querySelectorAll<HTMLMetaElement>("meta[data-theme-setting]")) {
    const shown = color && isInUse(meta) ? color : getOwnColor(meta);
    if (shown) meta.content = shown;
  }
  const { style } = document.documentElement;
  if (color) style.setProperty("--meta-theme-color", color);
  else style.removeProperty("--meta-theme-color");
}

/** The theme can change while a sheet is open: in the settings sheet, or by the hour. */
const themeChanges = new MutationObserver(showThemeColor);

/**
 * Tints the browser's bars until the returned function is called. The newest holder's colour shows; without a holder every
 * meta element has its own colour again.
 */
export function holdThemeColor(getColor: GetColor): () => void {
  const holder = () => getColor();
  if (holders.push(holder) === 1) {
    themeChanges.observe(document.documentElement, { attributeFilter: ["class"] });
    prefersDark.addEventListener("change", showThemeColor);
  }
  showThemeColor();
  return () => {
    const position = holders.indexOf(holder);
    if (position < 0) return;
    holders.splice(position, 1);
    if (holders.length === 0) {
      themeChanges.disconnect();
      prefersDark.removeEventListener("change", showThemeColor);
    }
    showThemeColor();
  };
}
