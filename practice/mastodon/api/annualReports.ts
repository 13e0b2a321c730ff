import { showAccount } from "../entities/account.ts";
import { showStatus } from "../entities/status.ts";
import type { Actor, Post } from "../types.ts";
import { type ApiRoutes, type Ask, notFound, requireViewer } from "./ask.ts";

const countBy = (names: string[]): [name: string, count: number][] => {
  const counts = new Map<string, number>();
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1);
  return [...counts].sort(([, a], [, b]) => b - a);
};

/** The server knows only ten days; what the other months held follows from the month's number. */
function showMonths(year: number, posts: Post[]) {
  return Array.from({ length: 12 }, (_, index) => {
    const those = posts.filter(({ createdAtMs }) => {
      const date = new Date(createdAtMs);
      return date.getFullYear() === year && date.getMonth() === index;
    });
    return {
      month: index + 1,
      statuses: those.length + ((index * 7) % 19),
      following: index % 3,
      followers: (index * 5) % 11,
    };
  });
}

function showReport(ask: Ask, viewer: Actor, year: number) {
  const { world, server } = ask;
  const posts = [...world.posts.values()].filter(
    ({ author, isDeleted }) => author === viewer.uri && !isDeleted,
  );
  const own = posts.filter(({ boostOf }) => !boostOf);
  const boosted = posts.flatMap(({ boostOf }) => world.posts.get(boostOf ?? "")?.author ?? []);
  const answered = own.flatMap(({ inReplyTo }) => world.posts.get(inReplyTo ?? "")?.author ?? []);
  const findBest = (weigh: (post: Post) => number) => [...own].sort((a, b) => weigh(b) - weigh(a))[0];
  const best = {
    by_reblogs: findBest((post) => post.farBoosts),
    by_favourites: findBest((post) => post.farFavourites + post.favouritedBy.size),
    by_replies: findBest((post) => world.getReplies(post.uri).length),
  };
  const people = [...new Set([...boosted, ...answered])].filter((uri) => uri !== viewer.uri);
  const showCounts = (uris: string[], name: string) =>
    countBy(uris.filter((uri) => uri !== viewer.uri))
      .slice(0, 5)
      .map(([uri, count]) => ({ account_id: server.learnActor(world.getActor(uri)), [name]: count }));
  return {
    annual_reports: [
      {
        year,
        schema_version: 2,
        share_url: null,
        account_id: server.learnActor(viewer),
        data: {
          archetype: "replier",
          type_distribution: {
            total: posts.length,
            reblogs: boosted.length,
            replies: own.filter(({ inReplyTo }) => inReplyTo).length,
            standalone: own.filter(({ inReplyTo }) => !inReplyTo).length,
          },
          top_statuses: Object.fromEntries(
            Object.entries(best).map(([name, post]) => [name, post ? server.learnPost(post) : null]),
          ),
          time_series: showMonths(year, own),
          top_hashtags: countBy(own.flatMap(({ tags }) => tags))
            .slice(0, 10)
            .map(([name, count]) => ({ name, count })),
          most_used_apps: countBy(own.flatMap(({ application }) => application ?? [])).map(
            ([name, count]) => ({
              name,
              count,
            }),
          ),
          most_reblogged_accounts: showCounts(boosted, "reblogs_count"),
          commonly_interacted_with_accounts: showCounts(answered, "replies_count"),
          percentiles: { followers: 42.5, statuses: 12 },
        },
      },
    ],
    accounts: [viewer.uri, ...people].map((uri) => showAccount(world, server, world.getActor(uri))),
    statuses: [...new Set(Object.values(best))].flatMap((post) => (post ? showStatus(ask, post) : [])),
  };
}

/** Only the year that ends has a report. */
function readYear({ params }: Ask): number {
  const year = Number(params.year);
  if (year !== new Date().getFullYear()) throw notFound();
  return year;
}

export const annualReportRoutes: ApiRoutes = {
  "GET /api/v1/annual_reports": (ask) => showReport(ask, requireViewer(ask), new Date().getFullYear()),
  "GET /api/v1/annual_reports/:year": (ask) => showReport(ask, requireViewer(ask), readYear(ask)),
  "GET /api/v1/annual_reports/:year/state": (ask) => {
    requireViewer(ask);
    return { state: Number(ask.params.year) === new Date().getFullYear() ? "available" : "ineligible" };
  },
  "POST /api/v1/annual_reports/:year/read": (ask) => {
    requireViewer(ask);
    readYear(ask);
    return {};
  },
};
