import "../../../styles/base.css";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { settings } from "../../../settings.ts";
import { clearPage, draw } from "../testPage.tsx";
import { TranslationBlock } from "./TranslationBlock.tsx";

const answer = (content: string, detectedSourceLanguage = "de") => ({
  content,
  detectedSourceLanguage,
  provider: "parlon" as const,
});

beforeEach(() => {
  settings.MIRELO_PARLON_INSTANCES = "proxy.example";
});

afterEach(clearPage);

it("translates on a press, from another language when asked, and says when it fails", async () => {
  const translate = vi.fn(async (_text: string, source: string) => {
    if (source === "nl" && translate.mock.calls.length === 2) throw new Error("Gone");
    return answer(`Rain (${source})`);
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  draw(<TranslationBlock text="Regen" sourceLanguage="de" onTranslate={translate} />);
  await userEvent.click(page.getByText("Translate from German"));
  await expect.element(page.getByText("Rain (auto)")).toBeVisible();
  await expect.element(page.getByText("Translate", { exact: true })).toBeVisible();
  await userEvent.selectOptions(page.getByRole("combobox"), "nl");
  await expect.element(page.getByText("Failed to translate")).toBeVisible();
  await userEvent.click(page.getByText("Translate", { exact: true }));
  await expect.element(page.getByText("Rain (nl)")).toBeVisible();
  draw(<TranslationBlock text="Schnee" sourceLanguage="de" onTranslate={translate} />);
  expect(document.body.textContent).not.toContain("Rain");
});

it("in a timeline shows only what says something else than the post", async () => {
  const translate = vi.fn(async (text: string) =>
    answer(text === "same" ? " same " : "Tea", text === "Thé" ? "fr" : "en"),
  );
  draw(
    ["same", "Tee", "Thé"].map((text) => (
      <TranslationBlock key={text} text={text} mini forceTranslate onTranslate={translate} />
    )),
  );
  await expect.poll(() => document.querySelectorAll("output").length).toBe(1);
  const getTitle = () => document.querySelector("[data-icon=translate] title")?.textContent;
  await expect.poll(getTitle).toBe("Auto-translated from French");
});

it("is nowhere without a proxy", () => {
  settings.MIRELO_PARLON_INSTANCES = undefined;
  draw(<TranslationBlock text="Regen" sourceLanguage="de" />);
  expect(document.querySelector("summary")).toBeNull();
});
