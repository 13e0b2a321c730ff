/*
 * Opens the whole kit in a real browser and checks what can be measured: accessibility rules,
 * overflow, overlapping neighbours and contrast. Every test starts with open, which sets the
 * window, theme and direction and waits until fonts and the QR code are there, as measuring
 * earlier would give other sizes. The theme, direction and fonts are set on the document element,
 * which the tests share, so they are cleared after each test.
 */
import "@fontsource/noto-sans/400.css";
import "@fontsource/noto-sans/600.css";
import "@fontsource/noto-sans-arabic/400.css";
import "../../ui/tokens.css";
import "../../ui/base.css";
import axe from "axe-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { I18nDirectionProvider } from "../../providers/I18nDirectionProvider.tsx";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { findLayoutFaults } from "./findLayoutFaults.ts";
import { KitPage } from "./KitPage.tsx";

const { documentElement } = document;

beforeEach(() => {
  // Uses the fonts imported above, so that text widths do not depend on what the machine has
  // installed.
  documentElement.style.setProperty("--sans", '"Noto Sans", "Noto Sans Arabic"');
});

afterEach(async () => {
  for (const name of ["class", "style", "dir"]) documentElement.removeAttribute(name);
  await page.viewport(1280, 800);
});

async function open(width: number, theme: string, dir = "ltr"): Promise<void> {
  await page.viewport(width, 900);
  documentElement.className = theme;
  documentElement.dir = dir;
  const { wrapper: Providers } = createTestProviders();
  await render(
    <I18nDirectionProvider>
      <ScreenSizeProvider>
        <UserPreferencesProvider>
          <Providers>
            <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
              <main>
                <KitPage index={0} ref={null} />
              </main>
            </SecondaryPageContext>
          </Providers>
        </UserPreferencesProvider>
      </ScreenSizeProvider>
    </I18nDirectionProvider>,
  );
  await document.fonts.ready;
  // The code is drawn later than the page around it. Exactly one is expected, so a second QR code
  // in the kit needs another number here.
  await expect.poll(() => document.querySelectorAll(".qr-code canvas").length).toBe(1);
}

/** The whole page, unscaled: the browser's window must be as large as the test's. */
async function takePicture(width: number, name: string): Promise<void> {
  // Taken at the final width, because the height of the page depends on it.
  const height = documentElement.scrollHeight;
  const devTools = cdp() as { send(method: string, parameters?: object): Promise<unknown> };
  const size = { width, height, deviceScaleFactor: 1, mobile: false };
  await devTools.send("Emulation.setDeviceMetricsOverride", size);
  await page.viewport(width, height);
  await page.screenshot({ path: `../../../test-results/corvaneKit/${name}.png` });
  await devTools.send("Emulation.clearDeviceMetricsOverride");
  // Back to the height that open has set, since the layout checks come after the picture.
  await page.viewport(width, 900);
}

test.each([
  [390, "light", "ltr"],
  [390, "dark", "rtl"],
  [820, "light", "ltr"],
  [1280, "dark", "ltr"],
  [1280, "dark pure-black", "ltr"],
])("%i px wide, %s, %s: nothing sticks out, nothing covers its neighbour", async (width, theme, dir) => {
  await open(width, theme, dir);
  const { violations } = await axe.run(document.body, { resultTypes: ["violations"] });
  expect(violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);
  await takePicture(width, `${width}-${theme}-${dir}`);
  // Content that sticks out sideways would make the document wider than the window.
  expect(documentElement.scrollWidth).toBe(width);
  const groups = ".kit-samples, .kit-sample, .kit-row, .settings-row, .kit-theme";
  expect(findLayoutFaults({ cards: ".kit-sample", groups })).toEqual([]);
});

/** How light a colour is, from black 0 to white 1, as contrast is measured. */
function measureLight(color: string): number {
  // Painting a single pixel lets the browser translate any CSS notation of a colour into plain
  // red, green and blue bytes.
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) throw new Error("No canvas");
  context.fillStyle = color;
  context.fillRect(0, 0, 1, 1);
  // The fourth byte is the opacity and is dropped.
  const parts = [...context.getImageData(0, 0, 1, 1).data].slice(0, 3).map((part) => {
    const value = part / 255;
    // Undoes the sRGB curve, as the weights below apply to linear light: a byte of 128 is about
    // 0.502 and becomes about 0.216.
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return parts.reduce((sum, part, index) => sum + part * ([0.2126, 0.7152, 0.0722][index] ?? 0), 0);
}

function measureContrast(text: Element, ground: Element): number {
  // Sorted by lightness, so it does not matter whether the text or the ground is the darker one.
  const [dark = 0, light = 0] = [
    measureLight(getComputedStyle(text).color),
    measureLight(getComputedStyle(ground).backgroundColor),
  ].sort((first, second) => first - second);
  // Black on white gives 1.05 / 0.05 = 21, and equal colours give 1.
  return (light + 0.05) / (dark + 0.05);
}

test("text is legible in every colour that can be chosen, in every theme", async () => {
  await open(1280, "light");
  const faint = [...document.querySelectorAll(".kit-theme")].flatMap((theme) =>
    [...theme.querySelectorAll(".kit-color")].flatMap((color) => {
      const [button, accent] = color.children;
      if (!button || !accent) throw new Error("No sample");
      // The button's text is measured on its own fill, the accent text on the ground of the theme
      // around it.
      const contrasts = [measureContrast(button, button), measureContrast(accent, theme)];
      // 4.5 is the least contrast that WCAG level AA asks for text of normal size. Only failing
      // colours yield an entry, so the message lists each with its theme and both ratios.
      return Math.min(...contrasts) < 4.5 ? [[theme.className, button.textContent, contrasts]] : [];
    }),
  );
  expect(faint).toEqual([]);
});

test.each([
  ["Menu", "menu"],
  ["Popover", "dialog"],
  ["Dialog", "dialog"],
  ["Drawer bottom", "dialog"],
  ["Drawer left", "dialog"],
  ["Question", "alertdialog"],
] as const)("%s opens within the window and is told to screen readers", async (name, role) => {
  await open(820, "light");
  await userEvent.click(page.getByRole("button", { name, exact: true }));
  const panel = page.getByRole(role).element();
  // While the panel still moves in, its rectangle is not the final one.
  await expect.poll(() => panel.getAnimations().length).toBe(0);
  const { left, top, right, bottom } = panel.getBoundingClientRect();
  // The limits are the window of open: 820 wide as passed above, and 900 high.
  expect([left >= 0, top >= 0, right <= 820, bottom <= 900]).toEqual([true, true, true, true]);
  const { violations } = await axe.run(panel, { resultTypes: ["violations"] });
  expect(violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);
});
