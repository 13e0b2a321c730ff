import { afterEach, expect, test, vi } from "vitest";
import type { RunningPlugin } from "../pluginHandler.ts";
import { PluginContributions, type RegistrationTargets } from "./contributions.ts";
import { PluginRichTextDispatcher } from "./pluginRichTextDispatcher.ts";
import { PluginSlotDispatcher } from "./pluginSlotDispatcher.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("a plugin that needs long for its first texts changes them once it has answered", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("location", new URL("https://client.example"));
  vi.spyOn(console, "error").mockImplementation(() => {});
  const richTextDispatcher = new PluginRichTextDispatcher(() => null);
  const targets = new Map<string, Parameters<RegistrationTargets["addRegistrationTarget"]>[1]>();
  new PluginContributions({
    getRenderer: () => null,
    richTextDispatcher,
    slotDispatcher: new PluginSlotDispatcher(),
  }).installTargets({ addRegistrationTarget: (target, register) => targets.set(target, register) });
  const call = vi.fn<RunningPlugin["call"]>(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20_000));
    return [{ value: [{ type: "text", value: "translated" }] }];
  });
  targets.get("richTextTransform")?.({ pluginId: "p", whenReady: Promise.resolve(), call }, { handlerId: 1 });

  const request = (uri: string) => {
    const source = { text: "text", facets: [] };
    const context = { uri, surface: "smallPost", numberOfLines: null, source };
    return richTextDispatcher.transformTokens([{ type: "text", value: "text" }], context);
  };
  const early = request("at://early");
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await early).toEqual([{ type: "text", value: "text" }]);
  await request("at://meanwhile");
  const version = richTextDispatcher.$version.get();
  await vi.advanceTimersByTimeAsync(5000);
  // Whatever shows a text asks for it again then.
  expect(richTextDispatcher.$version.get()).toBeGreaterThan(version);
  for (const uri of ["at://early", "at://meanwhile"]) {
    const late = request(uri);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(await late).toEqual([{ type: "text", value: "translated" }]);
  }
  expect(call).toHaveBeenCalledTimes(3);
});
