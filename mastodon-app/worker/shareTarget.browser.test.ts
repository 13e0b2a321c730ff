import { expect, it, onTestFinished, vi } from "vitest";
import { receiveShare, takeShare } from "./shareTarget.ts";

it("what was shared waits until a page takes it, once, with its pictures", async () => {
  const share = (text: string) => {
    const body = new FormData();
    body.set("text", text);
    for (const name of ["a.png", "b.png"])
      body.append("files", new File([text], name, { type: "image/png" }));
    return receiveShare(new Request("/share", { method: "POST", body }));
  };
  await share("First");
  expect((await share("Low tide")).status).toBe(303);
  const taken = await takeShare();
  expect(taken).toMatchObject({ title: "", text: "Low tide", files: [{ name: "a.png" }, { name: "b.png" }] });
  expect(await taken?.files[1]?.text()).toBe("Low tide");
  expect(await takeShare()).toBeUndefined();
  await share("x".repeat(1_000_000));
  expect((await takeShare())?.text).toHaveLength(100_000);
  await share("Forgotten");
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 86_400_000);
  onTestFinished(() => now.mockRestore());
  expect(await takeShare()).toBeUndefined();
});
