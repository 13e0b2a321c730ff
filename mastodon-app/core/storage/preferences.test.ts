import { expect, it, vi } from "vitest";
import { createAccount, stubStorage } from "./testStorage.ts";

it("begins with what another tab has just chosen", async () => {
  const { localStorage } = stubStorage();
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  localStorage.setItem("accounts", JSON.stringify([createAccount("1", "a.example")]));
  const { getPreferences, setPreferences } = await import("./preferences.ts");
  setPreferences({ "posting:default:visibility": "public" });
  expect(getPreferences()["posting:default:visibility"]).toBe("public");
  const chosen = { "1@a.example": { "posting:default:visibility": "private" } };
  localStorage.setItem("preferences", JSON.stringify(chosen));
  page.dispatchEvent(new Event("storage"));
  expect(getPreferences()["posting:default:visibility"]).toBe("private");
});
