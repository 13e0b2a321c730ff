import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { addCatalogue, setLanguage } from "../../i18n/catalogues.ts";
import { SatsAmount } from "./SatsAmount.tsx";

test.each([
  ["ar", "sats", "ltr"],
  ["fa", "ساتوشی", "rtl"],
])("amounts in %s run as their unit does", async (language, sats, direction) => {
  addCatalogue(language, { sats });
  setLanguage(language);
  document.documentElement.dir = "rtl";
  onTestFinished(() => {
    setLanguage("en");
    document.documentElement.removeAttribute("dir");
  });
  for (const amount of [100, 2100]) {
    const { getByText, unmount } = await render(<SatsAmount sats={amount} />);
    expect(getComputedStyle(getByText(sats).element()).direction).toBe(direction);
    await unmount();
  }
});

test.each([
  [21, "21 sats"],
  [50_000, "50k sats"],
  [1_049_999, "1,049,999 sats"],
])("whoever is to pay %i sats reads '%s'", async (sats, text) => {
  const { container } = await render(<SatsAmount sats={sats} isPrice />);
  expect(container.textContent).toBe(text);
});
