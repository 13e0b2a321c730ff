/*
 * Checks in a browser how the chosen policy and the kind of connection decide together whether
 * media load by themselves, and that the last choice is stored. A fake connection takes the place
 * of `navigator.connection`, and one helper goes through three policies on the same mounted
 * provider.
 */
import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { localStorageService } from "../services/singletons.ts";
import { ContentPolicyProvider } from "./ContentPolicyProvider.tsx";
import { useContentPolicy } from "./contexts/ContentPolicyContext.ts";

afterEach(() => {
  vi.restoreAllMocks();
  localStorageService.setMediaAutoLoadPolicy("always");
});

test("media load as the user wants, and as the network allows", async () => {
  // A real `EventTarget`, because the provider listens on it for `change`.
  const connection = Object.assign(new EventTarget(), { type: "cellular" });
  const getConnection = vi.spyOn(navigator, "connection", "get").mockReturnValue(connection);
  const { result, act } = await renderHook(useContentPolicy, { wrapper: ContentPolicyProvider });
  const listAutoLoad = async () => {
    const loaded: boolean[] = [];
    for (const policy of ["always", "wifi-only", "never"] as const) {
      await act(() => result.current.setMediaAutoLoadPolicy(policy));
      loaded.push(result.current.autoLoadMedia);
    }
    return loaded;
  };
  expect(await listAutoLoad()).toEqual([true, false, false]);
  expect(localStorageService.getMediaAutoLoadPolicy()).toBe("never");
  connection.type = "wifi";
  await act(() => connection.dispatchEvent(new Event("change")));
  expect(await listAutoLoad()).toEqual([true, true, false]);
  // Most browsers don't tell.
  getConnection.mockReturnValue(undefined);
  // No event is needed: setting a policy renders the provider again, and that reads the connection
  // anew. An unknown type counts like cellular.
  expect(await listAutoLoad()).toEqual([true, false, false]);
});
