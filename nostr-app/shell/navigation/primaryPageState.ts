import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";
import { PRIMARY_PAGE_NAMES, type PrimaryPageName } from "../../ui/navigation/PrimaryPageContext.ts";

export interface PrimaryPageState {
  current: PrimaryPageName;
  /** In the order of their first visit. They stay for good, hidden while another one shows. */
  mounted: readonly { name: PrimaryPageName; props?: object | undefined }[];
}

/** Properties given earlier stay when none are given. */
export function showPrimaryPage(
  { mounted }: PrimaryPageState,
  name: PrimaryPageName,
  props?: object,
): PrimaryPageState {
  const isMounted = mounted.some((page) => page.name === name);
  if (!isMounted) return { current: name, mounted: [...mounted, { name, props }] };
  if (!props) return { current: name, mounted };
  return { current: name, mounted: mounted.map((page) => (page.name === name ? { name, props } : page)) };
}

/** "/?r=relay" opens a relay, and "/?page=name" one of the primary pages. */
export function createPrimaryPageState(startAddress: string): PrimaryPageState {
  let state: PrimaryPageState = { current: "home", mounted: [{ name: "home" }] };
  const { pathname, searchParams } = new URL(startAddress, "https://client.example");
  if (pathname !== "/") return state;
  const relay = searchParams.get("r");
  const relayUrl = relay ? normalizeUrl(relay) : "";
  if (isWebsocketUrl(relayUrl)) state = showPrimaryPage(state, "relay", { url: relayUrl });
  const name = PRIMARY_PAGE_NAMES.find((page) => page === searchParams.get("page"));
  return name ? showPrimaryPage(state, name) : state;
}
