import { afterEach, expect, it, onTestFinished } from "vitest";
import { settings } from "../../settings.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";

afterEach(clearPage);

it("names each language for those who speak it and for those who don't", () => {
  draw(<TranslationSettings />);
  const names = ["de", "alz", "en"].map((code) => find(`option[value=${code}]`).textContent);
  expect(names).toEqual(["Deutsch - German", "Dhu Alur - Alur", "English"]);
});

it("leads to the page of the service that gets the texts, where there is one", () => {
  onTestFinished(() => {
    settings.MIRELO_PARLON_PROJECT_URL = undefined;
  });
  draw(<TranslationSettings />);
  expect(document.querySelector("a")).toBeNull();
  settings.MIRELO_PARLON_PROJECT_URL = "https://parlon.example/about";
  clearPage();
  draw(<TranslationSettings />);
  expect(find("a").textContent).toBe("Parlon API");
});
