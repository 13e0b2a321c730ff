import "../../styles/controls.css";
import { afterEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { AddRemoveListsSheet } from "./AddRemoveListsSheet.tsx";

afterEach(clearPage);

it("a list's long name breaks; it had pushed the sheet's content aside", async () => {
  initClient({ instance: "a.example", accessToken: "token" });
  const title = "Donaudampfschifffahrtsgesellschaft".repeat(12);
  stubServer(({ url }) => (url.pathname.endsWith("/accounts/2/lists") ? [] : [{ id: "7", title }]));
  draw(<AddRemoveListsSheet accountID="2" onClose={() => {}} />);
  const button = page.getByRole("button", { name: title });
  await expect.element(button).toBeVisible();
  expect(button.element().getBoundingClientRect().right).toBeLessThan(innerWidth);
});
