/*
 * Tests the notice about a waiting signer on a small screen while a drawer is open. A request that
 * stays unanswered makes the notice appear, and closing the notice must leave the drawer as it
 * was.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";
import { Drawer, DrawerContent } from "../../ui/overlays/Drawer.tsx";
import { SignerApprovalStatus } from "./SignerApprovalStatus.tsx";

afterEach(() => page.viewport(1280, 800));

test("the notice lies above the drawer that asked, and putting it away closes nothing else", async () => {
  // The strip is drawn on small screens only, hence the narrow window.
  await page.viewport(390, 800);
  // Stays unresolved until the end, so the request is pending for as long as the notice is looked
  // at.
  const answer = Promise.withResolvers<void>();
  const request = withSignerTimeout(answer.promise);
  await render(
    <ScreenSizeProvider>
      <Drawer defaultOpen>
        <DrawerContent title="Report">Which rule?</DrawerContent>
      </Drawer>
      <SignerApprovalStatus />
    </ScreenSizeProvider>,
  );
  const notice = page.getByRole("status");
  await expect.element(notice).toHaveTextContent("Waiting for signer approval...");
  await userEvent.click(notice.getByRole("button", { name: "Close" }));
  await expect.element(notice).not.toBeInTheDocument();
  await expect.element(page.getByRole("dialog", { name: "Report" })).toHaveAttribute("data-state", "open");
  // Putting the notice away does not end the request, so it is answered here and awaited, and
  // nothing stays pending after the test.
  answer.resolve();
  await request;
});
