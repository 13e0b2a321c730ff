import { expect, test, vi } from "vitest";
import { createFakeEvent } from "../events/createFakeEvent.ts";
import { translateEventTexts } from "./translateEventTexts.ts";

/** Marks each line, and the names of the parts. */
const translate = async (text: string) => text.replace(/^(=== )?(?=.)/gm, "$1de:");

// `translate` turns "=== content ===" into "=== de:content ===" as well, so the kinds with
// sections pass only if the names are restored before unpacking.
test.each([
  ["a note", { kind: 1, content: "hi" }, { content: "de:hi" }],
  [
    "a highlight without a comment",
    { kind: 9802, content: "hi", tags: [["r", "x"]] },
    { content: "de:hi", tags: [["r", "x"]] },
  ],
  [
    "an article",
    {
      kind: 30023,
      content: "text",
      tags: [
        ["d", "1"],
        ["title", "name"],
        ["summary", ""],
      ],
    },
    {
      content: "de:text",
      tags: [
        ["d", "1"],
        ["title", "de:name"],
        ["summary", ""],
      ],
    },
  ],
  [
    "a poll",
    {
      kind: 1068,
      content: "which?",
      tags: [
        ["option", "0", "left"],
        ["option", "b", "right"],
        ["relay", "wss://a.example"],
      ],
    },
    {
      content: "de:which?",
      tags: [
        ["option", "0", "de:left"],
        ["option", "b", "de:right"],
        ["relay", "wss://a.example"],
      ],
    },
  ],
])("%s keeps everything but its words", async (_name, details, translated) => {
  // Spreading the event first means that any other field that changed, the id and signature too,
  // would fail the test.
  const event = createFakeEvent(details);
  expect(await translateEventTexts(event, translate)).toEqual({ ...event, ...translated });
});

test("the service reads a poll's question before its options", async () => {
  const tags = [
    ["option", "0", "left"],
    ["option", "1", "right"],
  ];
  const service = vi.fn(translate);
  await translateEventTexts(createFakeEvent({ kind: 1068, content: "which?", tags }), service);
  // Lines with section marks start with "=", so the pattern leaves just the texts, in the order
  // sent.
  expect(service.mock.calls[0]?.[0].match(/^[a-z].*$/gm)).toEqual(["which?", "left", "right"]);
});

test("a text that comes back without its parts is no translation", async () => {
  // Without marks no section is found. Returning the event unchanged would look like a finished
  // translation, so it has to fail.
  const article = createFakeEvent({ kind: 30023, content: "text" });
  await expect(translateEventTexts(article, async () => "Inhalt: Text")).rejects.toThrow(
    "Translation failed",
  );
});

test("what the answer lacks stays as it was", async () => {
  const options = [
    ["option", "0", "left"],
    ["option", "constructor", "right"],
  ];
  const event = createFakeEvent({ kind: 1068, content: "which?", tags: options });
  const answer = "=== question ===\nwelche?\n=== question ===";
  expect(await translateEventTexts(event, async () => answer)).toEqual({ ...event, content: "welche?" });
  // An event without sections gives nothing for an empty translation, and doesn't throw.
  expect(await translateEventTexts(createFakeEvent({ content: "x" }), async () => "")).toBeUndefined();
});
