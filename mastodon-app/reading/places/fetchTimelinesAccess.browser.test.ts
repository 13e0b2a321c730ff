import { afterEach, expect, it, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";
import { fetchTimelinesAccess } from "./fetchTimelinesAccess.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
});

it("a closed timeline is found open again, and stays closed while nobody answers", async () => {
  const ask = () => fetchTimelinesAccess({ feed: "liveFeeds", feedType: "local", instance: "b.example" });
  const answer = (local: string) =>
    stubServer(() => ({
      domain: "b.example",
      configuration: { timelines_access: { live_feeds: { local } } },
    }));
  answer("disabled");
  expect(await ask()).toBe("disabled");
  stubServer(() => null);
  expect(await ask()).toBe("disabled");
  answer("public");
  expect(await ask()).toBe("public");
  expect(localStorage.getItem("instances")).toBeNull();
});
