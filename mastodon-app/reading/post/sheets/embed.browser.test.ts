/*
 * Runs statusToEmbedHtml in a real browser and checks both the string and what the browser makes
 * of it. The cases cover hostile input, the parts of a post that come along, files of unknown type
 * and the privacy of quoted posts. The quote test also fills the shared states, which are emptied
 * after each test.
 */
import type { mastodon } from "masto";
import { afterEach, expect, test, vi } from "vitest";
import { clearEntries } from "../../../core/state/entries.ts";
import { states } from "../../../core/state/states.ts";
import { saveStatus } from "../../../core/state/statuses.ts";
import { createStatus } from "../../../core/state/testStatuses.ts";
import { statusToEmbedHtml } from "./statusToEmbedHtml.ts";

const SERVER = "a.example";
/**
 * The name contains markup and the host is in its ASCII form, so the tests can see that the first
 * is shown as text and the second as "bücher".
 */
const author = {
  id: "a",
  acct: "ann@xn--bcher-kva.example",
  displayName: "<b>Ann</b> & co",
  emojis: [],
} as unknown as mastodon.v1.Account;

afterEach(() => {
  clearEntries(states.statuses);
  clearEntries(states.statusQuotes);
});

/**
 * Gives the string for checks on the source and a parsed copy for checks on the elements. The
 * holder is not attached to the page; a test that needs that does it itself.
 */
function embed(more: Partial<mastodon.v1.Status>) {
  const html = statusToEmbedHtml(
    createStatus("1", { account: author, visibility: "public", ...more }),
    SERVER,
  );
  const holder = document.createElement("div");
  holder.innerHTML = html;
  return { html, holder };
}

test("nothing of a hostile post runs, here or where it is pasted", async () => {
  const run = vi.fn();
  // Inline handlers and javascript: addresses look names up globally, so the spy has to be a
  // global to be reached.
  Object.assign(globalThis, { run });
  const { html, holder } = embed({
    content: '<p>Hi<img src="x" onerror="run()"><a href="javascript:run()">there</a></p>',
    url: "javascript:run()",
    mediaAttachments: [
      { id: "m", type: "image", url: "javascript:run()", previewUrl: "data:text/html,x" },
    ] as mastodon.v1.MediaAttachment[],
  });
  document.body.append(holder);
  // A failing picture reports its error later, not while the markup is parsed. Without the wait
  // the spy would be checked before a surviving handler could call it.
  await new Promise((resolve) => setTimeout(resolve, 50));
  holder.remove();
  expect(run).not.toHaveBeenCalled();
  expect(html).not.toMatch(/onerror|javascript:|data:text/);
  // textContent holds the tags of the name literally, which shows that they were escaped and not
  // parsed into a bold element.
  expect(holder.querySelector("footer")?.textContent).toContain("— <b>Ann</b> & co (@ann@bücher.example)");
});

test("a warning, a poll and files come along; code keeps its lines", () => {
  const { holder } = embed({
    content: "<p>One <b>two</b></p><pre><code>a\n  b</code></pre>",
    spoilerText: "Careful",
    poll: { options: [{ title: "Yes", votesCount: 0 }, { title: "No" }] } as mastodon.v1.Poll,
    mediaAttachments: [
      { id: "m", type: "unknown", url: "https://a.example/plan.pdf", description: "A plan" },
    ] as mastodon.v1.MediaAttachment[],
  });
  expect(holder.querySelector("details > summary")?.textContent).toBe("Careful");
  expect(holder.querySelector("p")?.textContent).toBe("One two");
  expect(holder.querySelector("pre")?.textContent).toBe("a\n  b");
  // A count of 0 is still a count and gives "Yes (0)"; an option without one gets no brackets.
  expect([...holder.querySelectorAll("li")].map((item) => item.textContent)).toEqual(["Yes (0)", "No"]);
  // The type is unknown and the address ends in .pdf, so the file comes as a link named by its
  // description.
  expect(holder.querySelector("figure a")?.textContent).toBe("📄 A plan");
});

test("a film whose server doesn't say what it is comes as a film, not as its picture", () => {
  const { holder } = embed({
    mediaAttachments: [
      {
        id: "m",
        type: "unknown",
        remoteUrl: "https://b.example/climb.mp4",
        previewRemoteUrl: "https://b.example/climb.png",
      },
    ] as mastodon.v1.MediaAttachment[],
  });
  // Only the .mp4 ending of the remote address tells that this is a film. The preview becomes its
  // poster, and no separate img may appear.
  expect(holder.querySelector("video")?.getAttribute("poster")).toBe("https://b.example/climb.png");
  expect(holder.querySelector("img")).toBeNull();
});

test("a quoted post comes along only when everybody may read it", () => {
  // Both quotes are accepted and differ in visibility alone, so nothing else can explain the two
  // outcomes.
  for (const visibility of ["unlisted", "private"] as const) {
    const quotedStatus = createStatus(visibility, {
      account: author,
      visibility,
      content: `<p>${visibility}</p>`,
    });
    const quote = { state: "accepted", quotedStatus } as mastodon.v1.Quote;
    const post = createStatus(`of ${visibility}`, { account: author, visibility: "public", quote });
    saveStatus(post, SERVER, { sync: true, skipThreading: true, skipUnfurling: true });
    // The quoted text has to be present for "unlisted" and absent for "private", so leaving out
    // both or keeping both fails.
    expect(statusToEmbedHtml(post, SERVER).includes(`<p>${visibility}</p>`)).toBe(visibility === "unlisted");
  }
});
