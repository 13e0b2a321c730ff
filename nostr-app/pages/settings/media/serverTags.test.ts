/*
 * Runs steps that add, remove or prefer a server against one list and compares the tags they give.
 * Undefined means that the list is to stay as it is.
 */
import { expect, test } from "vitest";
import { addServer, moveServerToTop, removeServer, type ServerListStep } from "./serverTags.ts";

/** Other clients write addresses in their own ways, and put more into the list. */
const LIST = [
  ["server", "https://a.example"],
  ["alt", "my servers"],
  ["server", "https://B.example/"],
  ["server", "https://a.example/"],
];

// B.example and b.example count as one server, so adding the second gives undefined. Preferring it
// moves the tag as it was written, with its capital B.
test.each<[string, ServerListStep, string[][] | undefined]>([
  ["adding a new one", addServer("https://c.example/"), [...LIST, ["server", "https://c.example/"]]],
  ["adding one that another device has added", addServer("https://b.example/"), undefined],
  [
    "removing one that is named twice",
    removeServer("https://a.example/"),
    [
      ["alt", "my servers"],
      ["server", "https://B.example/"],
    ],
  ],
  ["removing one that is gone", removeServer("https://c.example/"), undefined],
  ["preferring one that is gone", moveServerToTop("https://c.example/"), undefined],
  [
    "preferring one",
    moveServerToTop("https://b.example/"),
    [
      ["server", "https://B.example/"],
      ["server", "https://a.example"],
      ["alt", "my servers"],
      ["server", "https://a.example/"],
    ],
  ],
])("%s", (_name, step, expected) => {
  expect(step(LIST)).toEqual(expected);
});
