/**
 * What becomes of a page and of what was typed on it. Three events, and who answers to each:
 * - It is left: `pageHold` says whether the browser asks before, `leavePage` goes elsewhere by the client's own wish, after
 *   what `tabLock` protects. `utils/storage/transact` and `keepTypedFields` get the page ready for Back.
 * - It is ended, by its user, a phone or the client (`versionCheck`, `ownReloads`): the next page finds what was typed in
 *   `unsentStore` and `storedFile`, and `tabCopy` brings it through the end of the whole browser. `distressReloads` counts
 *   who flees from plugins.
 * - It is brought back as it was left: `renewPage` loads it anew when it is outdated, `utils/waiting/untilBack` repeats
 *   what the browser has cut off, and `lostMedia` does so for pictures. `leavePage` sets free what had waited for the page to go.
 * Before all that Chromium may have drawn it unseen: `drawnAhead`.
 */

export * from "./pageLife/pageHold.ts";
export * from "./pageLife/storedFile.ts";
export * from "./pageLife/tabCopy.ts";
export * from "./pageLife/tabLock.ts";
export * from "./pageLife/unsentStore.ts";
