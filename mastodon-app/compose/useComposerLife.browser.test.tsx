import { afterEach, expect, it, vi } from "vitest";
import { initClient } from "../core/api/clients.ts";
import { stubServer } from "../core/api/testServer.ts";
import { clearPage, draw } from "../core/kit/testPage.tsx";
import { createStatus } from "../core/state/testStatuses.ts";
import { createAccount } from "../core/storage/testStorage.ts";
import type { ComposeForm } from "./form/ComposeForm.ts";
import { useComposerLife } from "./useComposerLife.ts";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("an edit begins from the post as its server has it, without the picture that was taken out elsewhere", async () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  initClient({ instance: "a.example", accessToken: "token-1-a.example" });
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
