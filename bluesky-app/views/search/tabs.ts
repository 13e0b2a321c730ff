export type SearchTab = "top" | "latest" | "profiles" | "feeds";

export const SEARCH_TABS: { value: SearchTab; label: string }[] = [
  { value: "top", label: "Top" },
  { value: "latest", label: "Latest" },
  { value: "profiles", label: "People" },
  { value: "feeds", label: "Feeds" },
];

export const TAB_LOADERS = {
  top: { loader: "loadPostSearchTop", limit: 25 },
  latest: { loader: "loadPostSearchLatest", limit: 25 },
  profiles: { loader: "loadProfileSearch", limit: 25 },
  feeds: { loader: "loadFeedSearch", limit: 15 },
} as const satisfies Record<SearchTab, { loader: string; limit: number }>;

/** Under this key the loader records how the search went. */
export const getStatusKey = (tab: SearchTab, query: string): string => `${TAB_LOADERS[tab].loader}-${query}`;

/** The tab that an address asks for. What it may call otherwise shows people, whom everybody can search for. */
export function readTab(name: string): SearchTab {
  if (name === "posts") return "top";
  return SEARCH_TABS.find(({ value }) => value === name)?.value ?? "profiles";
}
