/*
 * Reports a post through the dialog in the browser, then signs in to the data server as the
 * moderation account and looks for that report among the events. The first submission is cut off
 * on purpose and the second goes through. The comment typed into the form is what ties the two
 * halves together.
 */
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";

interface ModerationEvent {
  event: { $type: string; reportType?: string; comment?: string };
  subject: { $type: string; uri?: string };
}

/**
 * A failed call throws with the method, the status and the server's own text. The answer's type is
 * a plain cast, so nothing checks its shape.
 */
async function call<Answer>(method: string, options: RequestInit = {}): Promise<Answer> {
  const response = await fetch(`${getNetwork().urls.dataServer}/xrpc/${method}`, options);
  if (!response.ok) throw new Error(`${method}: ${response.status} ${await response.text()}`);
  return response.json() as Promise<Answer>;
}

/** What the network's moderators find in their queue. */
async function readReports(): Promise<ModerationEvent[]> {
  const { did, accessJwt } = await call<{ did: string; accessJwt: string }>(
    "com.atproto.server.createSession",
    {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ identifier: "moderation.test", password: "practice" }),
    },
  );
  // The encoded %23 is a "#". Written plainly, it would start the URL's fragment and the rest
  // would not reach the server.
  const types = "types=tools.ozone.moderation.defs%23modEventReport";
  // The proxy header asks the data server to pass the query on to the labeler service of the
  // account that just signed in.
  const { events } = await call<{ events: ModerationEvent[] }>(
    `tools.ozone.moderation.queryEvents?limit=100&${types}`,
    { headers: { authorization: `Bearer ${accessJwt}`, "atproto-proxy": `${did}#atproto_labeler` } },
  );
  return events;
}

test("a post is reported, on the second try, and its report lies with the moderators", async () => {
  const page = await openClient({ account: "hana" });
  // The time makes the comment differ between runs, so an older report is not mistaken for this
  // one.
  const comment = `Seen at ${Date.now()}`;
  const createReport = "**/com.atproto.moderation.createReport";
  await page.route(createReport, (route) => route.abort());

  await page.getByRole("button", { name: "More", exact: true }).first().click();
  await page.getByRole("button", { name: "Report post" }).click();
  const wizard = page.getByRole("dialog", { name: "Report post" });
  await wizard.getByRole("button", { name: "Misleading" }).click();
  await wizard.getByRole("button", { name: "Spam" }).click();
  await wizard.getByRole("button", { name: "@moderation.test" }).click();
  await wizard.getByLabel("Additional details (optional)").fill(comment);
  await wizard.getByRole("button", { name: "Submit report" }).click();
  await wizard.getByText("Something went wrong. Please try again.").waitFor();

  // The form is not filled in again, so the second press also shows that the failure left the
  // entries in place.
  await page.unroute(createReport);
  await wizard.getByRole("button", { name: "Submit report" }).click();
  await page.getByText("Report submitted").waitFor();
  await wizard.waitFor({ state: "detached" });
  const report = (await readReports()).find(({ event }) => event.comment === comment);
  // Fields not named here are ignored. The post is whichever came first in the feed, so its
  // address is checked by collection alone.
  expect(report).toMatchObject({
    event: { reportType: "tools.ozone.report.defs#reasonMisleadingSpam" },
    subject: { $type: "com.atproto.repo.strongRef", uri: expect.stringContaining("/app.bsky.feed.post/") },
  });
});
