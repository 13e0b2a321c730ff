import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { ProfileSearchResults } from "./ProfileSearchResults.tsx";

test("nobody is said to be found only once somebody could be asked", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const request = vi.spyOn(window, "fetch").mockResolvedValue(new Response("", { status: 502 }));
  const { wrapper } = createTestProviders();
  await render(<ProfileSearchResults search="edda" />, { wrapper });
  await expect.element(page.getByRole("alert")).toHaveTextContent("Try again later");

  request.mockImplementation(async () => Response.json([]));
  window.dispatchEvent(new Event("online"));
  await expect.element(page.getByText("0 users")).toBeVisible();
});
