/*
 * Holds the date texts to a fixed place and moment: New York, at noon on 23 December 2026. Modules
 * are forgotten before each test, and `loadFor` sets the user's languages before it imports the
 * formatters, so that none memoized for other languages is left over. A test that changes
 * languages midway has to reset the modules itself.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";

const timeZone = process.env.TZ;

beforeAll(() => {
  process.env.TZ = "America/New_York";
});

afterAll(() => {
  process.env.TZ = timeZone;
});

beforeEach(() => {
  // Winter time in New York is five hours behind UTC, so this is noon on the local clock. The ages
  // and the "this year" of the tests below count from here.
  vi.useFakeTimers({ now: new Date("2026-12-23T12:00:00-05:00") });
  vi.resetModules();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The formatters as they are on a system with these languages, the first of which writes its dates. */
async function loadFor(...languages: string[]) {
  // Stubbed ahead of the imports, so that code which reads the languages while it loads finds
  // these too.
  vi.stubGlobal("navigator", { languages });
  vi.stubGlobal("sessionStorage", { getItem: () => languages[0], setItem: () => {} });
  const { catalogRuntime } = await import("../../i18n/catalogRuntime.ts");
  catalogRuntime.activate("en");
  return {
    catalogRuntime,
    ...(await import("./niceDateTime.ts")),
    ...(await import("./getDateTimeFormat.ts")),
    ...(await import("./relativeText.ts")),
    ...(await import("./formatMonth.ts")),
  };
}

it("a field for dates gives back the moment that it got, on both sides of a change of the clocks", async () => {
  const { toLocalText } = await import("./ScheduledAtField.tsx");
  // The clocks go forward in the night between these two noons. The second is 16:00 UTC, and its
  // own offset of four hours gives back 12:00; the five hours that hold in December would give
  // 11:00.
  for (const moment of ["2027-03-13T12:00:00-05:00", "2027-03-14T12:00:00-04:00"]) {
    expect(new Date(toLocalText(Date.parse(moment)))).toEqual(new Date(moment));
  }
});

describe("niceDateTime", () => {
  it("writes an English date as people do where the user lives", async () => {
    expect((await loadFor("en-GB", "en")).niceDateTime("2026-03-05T10:00:00-05:00")).toBe("5 Mar, 10:00");
    // Without this the next imports would return the modules already loaded, with their memoized
    // British formatters.
    vi.resetModules();
    const { niceDateTime } = await loadFor("en-US");
    // Some versions of the platform's language data put a narrow no-break space before "AM".
    expect(niceDateTime("2026-03-05T10:00:00-05:00").replace(/\s/g, " ")).toBe("Mar 5, 10:00 AM");
    expect(niceDateTime("2025-03-05T10:00:00-05:00", { hideTime: true })).toBe("Mar 5, 2025");
    expect(niceDateTime("2025-03-05T10:00:00-05:00", { hideTime: true, forceOpts: { month: "long" } })).toBe(
      "March",
    );
  });

  it("follows somebody who travels with an open page", async () => {
    const { niceDateTime } = await loadFor("en-GB", "en");
    expect(niceDateTime("2026-03-05T10:00:00-05:00")).toBe("5 Mar, 10:00");
    onTestFinished(() => {
      process.env.TZ = "America/New_York";
    });
    process.env.TZ = "Asia/Tokyo";
    // An hour outlasts the five minutes for which a formatter is kept, so the next one is made in
    // the new zone. The moment is 15:00 UTC, which is midnight of the following day in Tokyo.
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect(niceDateTime("2026-03-05T10:00:00-05:00")).toBe("6 Mar, 00:00");
  });

  it("keeps a day without a time on that day, and shows nothing for what is no date", async () => {
    const { niceDateTime } = await loadFor("en-US");
    for (const day of ["2026-05-01", "2026-05-01T00:00:00.000Z"]) {
      expect(niceDateTime(day, { hideTime: true })).toBe("May 1");
    }
    // Where the time is shown too, the same text is a moment: midnight in UTC is 20:00 of the
    // evening before in New York.
    expect(niceDateTime("2026-05-01T00:00:00.000Z")).toMatch(/^Apr 30/);
    expect([niceDateTime("soon"), niceDateTime(null), niceDateTime("2026-99-99T00:00Z")]).toEqual([
      "",
      "",
      "",
    ]);
  });

  it("names the months that it counts, also for readers with another calendar", async () => {
    const { catalogRuntime, formatMonth } = await loadFor("fa-IR");
    catalogRuntime.activate("fa-IR");
    // By default the platform writes dates for this locale in the Persian calendar, whose months
    // begin at other days; the names expected here are January and December.
    expect([formatMonth(0, "long"), formatMonth(11, "long", 2026)]).toEqual(["ژانویه", "دسامبر ۲۰۲۶"]);
  });

  it("writes dates also for a locale that the platform rejects", async () => {
    const { getDateTimeFormat } = await loadFor("en-US");
    // An underscore isn't allowed in a language tag, so `Intl` throws, and the formatter falls
    // back to the platform's default locale.
    expect(getDateTimeFormat("en_GB", { month: "short" }).format(new Date())).toBe("Dec");
  });
});

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

// The two texts round differently: the short one cuts the age down, the long one rounds the
// negative distance down. At 61 seconds, 1.02 becomes "1m" but -1.02 becomes -2, "2 minutes ago".
// A date ahead of the clock has a negative age, which the short text lifts to "1s".
it.each([
  [0.5, "1s", "1 second ago"],
  [59, "59s", "59 seconds ago"],
  [61, "1m", "2 minutes ago"],
  [90, "1m", "2 minutes ago"],
  [23 * HOUR, "23h", "23 hours ago"],
  [25 * HOUR, "Dec 22", "2 days ago"],
  [40 * DAY, "Nov 13", "2 months ago"],
  [400 * DAY, "11/18/25", "2 years ago"],
  [-MINUTE - 1, "1s", "in 1 minute"],
])("%s seconds ago is %j, in words %j", async (age, micro, words) => {
  const { getMicroText, getRelativeText } = await loadFor("en-US");
  const date = new Date(Date.now() - age * 1000);
  expect([getMicroText(date, Date.now()), getRelativeText(date, Date.now())]).toEqual([micro, words]);
});

it("says of a page that names only its day nothing about hours", async () => {
  await loadFor("en-US");
  const { PublishedTime } = await import("./PublishedTime.tsx");
  // The component uses no hooks, so it can be called as a plain function; for a bare day its child
  // is the finished text.
  const read = (datetime: string) => PublishedTime({ datetime })?.props.children;
  // Late on the 23rd in New York it is the 24th in London.
  vi.setSystemTime(new Date("2026-12-23T20:00:00-05:00"));
  // The first is 19:00 on the 23rd in New York if read as a moment, yet it has to stay the 24th.
  expect(["2026-12-24T00:00:00.000Z", "2026-12-23", "2025-12-23T00:00:00Z"].map(read)).toEqual([
    "Dec 24",
    "Dec 23",
    "12/23/25",
  ]);
});
