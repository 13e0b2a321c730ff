import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, resolve } from "node:path";
import type { Page } from "playwright-core";

const FONTS = {
  "noto-sans": "Noto Sans",
  "noto-sans-arabic": "Noto Sans Arabic",
  "noto-sans-jp": "Noto Sans JP",
  "noto-sans-thai": "Noto Sans Thai",
  "noto-color-emoji": "Noto Color Emoji",
};
const WEIGHTS = [400, 600];
/** The test browser draws nothing for coloured letters in the newer format. */
const NEWER_EMOJI = /url\(\S*emoji\S*\.woff2\) format\('woff2'\), /g;

const { resolve: findModule } = createRequire(import.meta.url);

/** The machine may have no letters but Latin ones, and boxes are as wide as nothing that people read. */
export async function loadLetters(page: Page): Promise<void> {
  const folders = new Map(
    Object.keys(FONTS).map((name) => [name, dirname(findModule(`@fontsource/${name}/400.css`))]),
  );
  await page.context().route("**/test-letters/**", async (route) => {
    const [name = "", file = ""] = new URL(route.request().url()).pathname.split("/").slice(-2);
    const folder = folders.get(name);
    if (!folder) return route.abort();
    await route.fulfill({ path: resolve(folder, "files", file), contentType: "font/woff2" });
  });
  const sheets = await Promise.all(
    [...folders].flatMap(([name, folder]) =>
      WEIGHTS.map(async (weight) => {
        // Emoji have one weight.
        const css = await readFile(resolve(folder, `${weight}.css`), "utf8").catch(() => "");
        return css.replace(NEWER_EMOJI, "").replaceAll("./files/", `/test-letters/${name}/`);
      }),
    ),
  );
  const family = Object.values(FONTS).map((name) => `"${name}"`);
  await page.addStyleTag({
    content: `${sheets.join("\n")}\n:root { --sans: ${family.join()}, sans-serif !important; }`,
  });
  await page.evaluate(() => document.fonts.ready);
}
