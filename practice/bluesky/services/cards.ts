import { drawScene } from "../../shared/pictures.ts";
import { days } from "../seed/days.ts";
import type { LinkCard } from "../seed/types.ts";
import { type Call, getParameter, RawAnswer, type Routes, ServiceError } from "./router.ts";

const CARD_WIDTH = 1200;
const CARD_HEIGHT = 630;

function readPageUrl(call: Call): URL {
  const address = getParameter(call, "url");
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || url.hostname.endsWith(".invalid")) {
    throw new ServiceError("NotFound", "Unable to generate link preview", 404);
  }
  return url;
}

/** Without internet no page can be read: the pages of the seed are known, others get the words of their address. */
function describePage(url: URL): LinkCard {
  const known = days.find(({ link }) => link?.url === url.href)?.link;
  if (known) return known;
  const words = decodeURIComponent(url.pathname.split("/").filter(Boolean).at(-1) ?? url.hostname)
    .replace(/\.\w+$/, "")
    .replace(/[-_+]+/g, " ");
  return {
    url: url.href,
    title: words.charAt(0).toUpperCase() + words.slice(1),
    description: `A page of ${url.hostname}`,
    picture: "hills",
  };
}

async function draw(scene: LinkCard["picture"], seed: string): Promise<RawAnswer> {
  const picture = await drawScene(scene ?? "hills", CARD_WIDTH, CARD_HEIGHT, seed);
  return new RawAnswer(picture, { "content-type": "image/jpeg", "cache-control": "max-age=3600" });
}

/** Link previews for the composer, and the pictures of starter packs' links. */
export function createCardRoutes(endpoint: string): Routes {
  return {
    "/v1/extract"(call) {
      const url = readPageUrl(call);
      const { title, description, picture } = describePage(url);
      const image = picture ? `${endpoint}/v1/image?url=${encodeURIComponent(url.href)}` : "";
      return { error: "", likely_type: "html", url: url.href, title, description, image };
    },
    "/v1/image"(call) {
      const url = readPageUrl(call);
      return draw(describePage(url).picture, url.href);
    },
    "/start/": ({ path }) => draw("town", path),
  };
}
