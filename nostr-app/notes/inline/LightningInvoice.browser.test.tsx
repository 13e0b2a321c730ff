import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { lightningService } from "../../services/singletons.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { markListMoved } from "../../ui/lists/listMovement.ts";
import { LightningInvoice } from "./LightningInvoice.tsx";

vi.mock(import("../../ui/controls/foreignPresses.ts"), { spy: true });

/** From the examples of the invoice format. */
const OPEN_INVOICE =
  "lnbc1pvjluezsp5zyg3zyg3zyg3zyg3zyg3zyg3zyg3zyg3zyg3zyg3zyg3zyg3zygspp5qqqsyqcyq5rqwzqfqqqsyqcyq5rqwzqfqqqsyqcyq5rqwzqfqypqdpl2pkx2ctnv5sxxmmwwd5kgetjypeh2ursdae8g6twvus8g6rfwvs8qun0dfjkxaq9qrsgq357wnc5r2ueh7ck6q93dj32dlqnls087fxdwk8qakdyafkq3yap9us6v52vjjsrvywa6rt52cm9r9zqt8r2t7mlcwspyetp5h2tztugp9lfyql";
/** 21 sats, for "Suppe für zwei" and a pot that a server has cut in the middle. */
const CUT_INVOICE =
  "lnbc210n1pj48ugqpp5qurswpc8qurswpc8qurswpc8qurswpc8qurswpc8qurswpc8qursdqa2d6hqur9ypnv80rjypa8wetfyrcf7qyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgpqyqszqgp9rgw9t";

afterEach(() => void vi.restoreAllMocks());

test("an invoice whose text was cut within a sign can be read", async () => {
  const { wrapper } = createTestProviders();
  const card = await render(<LightningInvoice invoice={CUT_INVOICE} />, { wrapper });
  await expect.element(card.getByText("Suppe für zwei")).toBeVisible();
  expect(card.container.textContent).toContain("21 sats");
});

test("an invoice that leaves the amount open doesn't look free, and a paid one can't be paid again", async () => {
  const pay = vi.spyOn(lightningService, "payInvoice").mockResolvedValueOnce(null);
  pay.mockResolvedValueOnce({ preimage: "", invoice: OPEN_INVOICE });
  const { page, wrapper } = createTestProviders();
  const card = await render(<LightningInvoice invoice={OPEN_INVOICE} />, { wrapper });
  page.logIn({ checkLogin: async (action) => action?.() });
  await expect.element(card.getByText("Please consider supporting this project")).toBeVisible();
  expect(card.container.textContent).not.toContain("sats");

  // Beside a column where notes keep coming. Closed unpaid this time.
  markListMoved(document.createElement("div"));
  await card.getByRole("button", { name: "Pay" }).click();
  expect(pay).toHaveBeenCalledOnce();
  vi.mocked(mayBeForeign).mockReturnValueOnce(true);
  await card.getByRole("button", { name: "Pay" }).click();
  // New notes have pushed it under the finger.
  markListMoved(card.container);
  await card.getByRole("button", { name: "Pay" }).click();
  expect(pay).toHaveBeenCalledOnce();
  await new Promise((resolve) => setTimeout(resolve, 500));
  await card.getByRole("button", { name: "Pay" }).click();
  await expect.element(card.getByRole("button", { name: "Done" })).toBeDisabled();
  await card.unmount();
  const again = await render(<LightningInvoice invoice={OPEN_INVOICE} />, { wrapper });
  await expect.element(again.getByRole("button", { name: "Done" })).toBeDisabled();
  expect(pay).toHaveBeenCalledTimes(2);
});
