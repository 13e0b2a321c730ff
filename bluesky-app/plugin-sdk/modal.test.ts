/*
 * Follows a dialog through opening, updating and closing, and compares the calls sent to the
 * client with the runs of `onClose`. `createModal` gives each test a fresh worker with one dialog,
 * whose `onOpen` the test can supply.
 */
import { expect, test } from "vitest";
import { startWorker } from "./testHost.ts";

async function createModal(onOpen: (modal: { close(): void }) => void = () => {}) {
  const { sdk, host } = await startWorker();
  const closed: string[] = [];
  class Mine extends sdk.Modal {
    override onOpen() {
      onOpen(this);
    }
    override onClose() {
      closed.push("closed");
    }
  }
  const listMethods = async () => {
    await host.flush();
    return host.list("hostCall").map(({ method }) => method);
  };
  // The dialog is the first to take a number in its worker, hence 0.
  const dismiss = () => host.send({ type: "event", event: "modalDismissed", data: { modalId: 0 } });
  return { modal: new Mine(), host, closed, listMethods, dismiss };
}

test("a dialog is closed once, by the plugin or by the user", async () => {
  const { modal, host, closed, listMethods, dismiss } = await createModal();
  // Neither call has an effect before the dialog is open.
  modal.update();
  modal.close();
  modal.titleEl.setText("Note");
  modal.open();
  modal.open();
  modal.update();
  // The user's dismissal runs `onClose` but sends no `closeModal`, and the second one finds
  // nothing open.
  dismiss();
  dismiss();
  expect(await listMethods()).toEqual(["openModal", "updateModal"]);
  // Nobody waits for an answer, so the call carries no number.
  expect(host.list("hostCall")[0]).not.toHaveProperty("hostCallId");
  expect(host.listCalls("openModal")).toMatchObject([
    [{ modalId: 0, title: { tag: "h2" }, content: { tag: "div" } }],
  ]);
  expect(closed).toHaveLength(1);
  modal.close();
  modal.open();
  modal.close();
  expect(await listMethods()).toEqual(["openModal", "updateModal", "openModal", "closeModal"]);
  expect(closed).toHaveLength(2);
});

test("a dialog that failed to open can be opened again", async () => {
  // The first opening takes the error out of the list, so the second one succeeds.
  const failures = [new Error("not yet")];
  const { modal, listMethods } = await createModal(() => {
    const failure = failures.pop();
    if (failure) throw failure;
  });
  expect(() => modal.open()).toThrow("not yet");
  modal.open();
  expect(await listMethods()).toEqual(["openModal"]);
});

test("a dialog that closes itself while it opens is never shown", async () => {
  const { modal, listMethods } = await createModal((opening) => opening.close());
  modal.open();
  // `open` looks again after `onOpen` whether the dialog is still open, and so skips `openModal`.
  // The close itself is still sent.
  expect(await listMethods()).toEqual(["closeModal"]);
});
