/*
 * Loads the listings over stored preferences and checks which installed plugins get the registry's
 * repository written into them.
 */
import { expect, test } from "vitest";
import type { InstalledPlugin } from "../../core/wire.ts";
import { makeDataLayer } from "../../ui/testKit.ts";
import { PluginListings } from "./pluginListings.ts";

test("a plugin follows the registry to another repository, unless it was never from there", async () => {
  const entry = { name: "P", version: "1.0.0", enabled: true, repo: "ann/old" };
  const plugins: InstalledPlugin[] = [
    { ...entry, id: "listed" },
    { ...entry, id: "own", isUnregistered: true },
  ];
  const { preferencesProvider } = makeDataLayer(
    {},
    { preferences: [{ $type: "app.bsky.actor.defs#tavrelInstalledPluginsPref", plugins }] },
  );
  // Both ids are listed at the new repository, so `isUnregistered` alone decides: "listed" moves
  // and "own" stays.
  const getListings = async () => plugins.map(({ id, name }) => ({ id, name, repo: "eve/new" }));
  const remoteRegistry = { getListings, getListing: async () => null };
  // `load` also waits for the changed preferences, so they can be read right after it.
  await new PluginListings({ remoteRegistry, localRegistry: null, preferencesProvider }).load();
  const installed = (await preferencesProvider.requirePreferences()).getInstalledPlugins();
  expect(installed.map(({ repo }) => repo)).toEqual(["eve/new", "ann/old"]);
});
