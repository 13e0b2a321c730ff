import { Answer, type Call, createRouter } from "../shared/http.ts";
import { SCENES } from "./media.ts";

const translate = (text: string, target: string, source: string) => ({
  translated_text: text
    .split("\n")
    .map((line) => (line ? `[${target}] ${line}` : line))
    .join("\n"),
  detected_language: source === "auto" ? "de" : source,
  pronunciation: "",
});

/** Services beside the servers: translations, pictures to search, descriptions of pictures, pages that posts link to. */
export const answerServices = (call: Call): unknown => {
  const origin = `http://${call.headers.host}`;
  const routes = createRouter({
    "GET /api/v1/translate": ({ query }) =>
      translate(query.get("text") ?? "", query.get("tl") ?? "en", query.get("sl") ?? "auto"),
    async "POST /api/v1/translate"({ readJson }) {
      const { text, tl, sl } = await readJson();
      return translate(String(text), String(tl), String(sl));
    },
    "GET /v1/gifs/search": ({ query }) => {
      const offset = Number(query.get("offset") ?? 0);
      const count = Math.min(Number(query.get("limit") ?? 20), 60 - offset);
      const data = Array.from({ length: Math.max(0, count) }, (_, index) => {
        const scene = SCENES[(offset + index) % SCENES.length] ?? "sea";
        const url = `${origin.replace(call.site, "first")}/media/scene-${scene}-240x180-${offset + index}.jpg`;
        const picture = { url, webp: url, width: "240", height: "180", mp4: url };
        return {
          id: String(offset + index),
          title: `${query.get("q")} ${offset + index}`,
          alt_text: `Moving picture of ${scene}`,
          images: { original: picture, fixed_height_small: picture, preview: picture, fixed_height: picture },
        };
      });
      return { data, pagination: { total_count: 60, count: data.length, offset } };
    },
    "POST /": () => ({ description: "A harbour in the evening; two boats lie side by side." }),
  });
  return routes(call) ?? Answer.page("A page on the web", "<p>Somebody has linked to this page.</p>");
};
