import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { initClient } from "../core/api/clients.ts";
import { stubServer } from "../core/api/testServer.ts";
import { clearPage, draw, find } from "../core/kit/testPage.tsx";
import { createStatus } from "../core/state/testStatuses.ts";
import { createAccount } from "../core/storage/testStorage.ts";
import { Compose } from "./Compose.tsx";
import type { ComposeForm } from "./form/ComposeForm.ts";
import { useComposerLife } from "./useComposerLife.ts";

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("an edit begins from the post as its server has it, without the picture that was taken out elsewhere", async () => {
  const picture = { id: "m", type: "image", description: "My street" };
  const editStatus = createStatus("1", { mediaAttachments: [picture] } as object);
  stubServer(({ url }) =>
    url.pathname.endsWith("/source")
      ? { id: "1", text: "Low tide", spoiler_text: "" }
      : { id: "1", content: "<p>Low tide</p>", media_attachments: [] },
  );
  let form: ComposeForm | undefined;
  const Composer = () => {
    form = useComposerLife({ editStatus }, false).form;
    return null;
  };
  draw(<Composer />);
  await expect.poll(() => form?.state.status).toBe("Low tide");
  expect(form?.state.mediaAttachments).toEqual([]);
});

it("a window whose post was discarded, and is out all the same, says so before it closes", async () => {
  const tell = vi.fn();
  const close = vi.fn();
  vi.stubGlobal("__nativeAlert", tell);
  vi.stubGlobal("alert", () => {});
  vi.stubGlobal("confirm", () => true);
  let isHeard = false;
  stubServer(({ method }) => {
    if (method === "POST" && !isHeard) throw new TypeError("Failed to fetch");
    return { id: "9" };
  });
  draw(<Compose draftStatus={{ status: "Low tide" }} standalone onClose={close} />);
  await userEvent.click(find("button[type=submit]"));
  await expect.poll(() => find("button[type=submit]").matches(":enabled")).toBe(true);
  isHeard = true;
  await userEvent.click(find(".composer-head button:last-child"));
  await expect.poll(() => close.mock.calls).toMatchObject([[{ newStatus: { id: "9" } }]]);
  expect(tell).toHaveBeenCalledWith("Post published. Check it out.");
});
