/*
 * Lets signed-in people manage their own filters, with the keywords and posts these cover. find
 * limits each lookup to the viewer's filters, and write applies the submitted fields for both
 * creating and updating. Changes are made on the stored object itself, and writing or deleting a
 * filter tells the world about it.
 */
import { type Filter, getFilters, showFilter } from "../entities/filters.ts";
import { ApiError, type ApiRoutes, type Ask, notFound, requireViewer } from "./ask.ts";

function find(ask: Ask): Filter {
  const owner = requireViewer(ask).uri;
  const found = getFilters(ask.world).find((filter) => filter.id === ask.params.id && filter.owner === owner);
  if (!found) throw notFound();
  return found;
}

function write({ input, world }: Ask, filter: Filter): void {
  const title = input.text("title");
  if (title?.trim() === "") throw new ApiError(422, "Validation failed: Title can't be blank");
  filter.title = title ?? filter.title;
  // A missing context keeps the present one. A new filter starts with none, so the next check
  // forces its creator to name one.
  if (input.has("context")) filter.context = input.list("context");
  if (filter.context.length === 0) throw new ApiError(422, "Validation failed: Context can't be blank");
  filter.action = input.text("filter_action") ?? filter.action;
  if (input.has("expires_in")) {
    const seconds = input.number("expires_in");
    // 3600 means one hour from now. Null, an empty value and 0 all mean that the filter doesn't
    // expire.
    filter.expiresAtMs = seconds ? Date.now() + seconds * 1000 : null;
  }
  // Each entry removes, changes or adds: a known id with _destroy is removed, a known id without
  // it is updated, and an entry without a known id is added if it has a keyword.
  for (const { id, keyword, whole_word: isWhole, _destroy } of input.records("keywords_attributes")) {
    const isGone = _destroy === true || _destroy === "true";
    const known = filter.keywords.find((each) => each.id === String(id ?? ""));
    if (isGone) filter.keywords = filter.keywords.filter((each) => each !== known);
    else if (known) {
      known.keyword = String(keyword ?? known.keyword);
      // Turning the value into text makes a JSON true and a form "true" equal; leaving it out
      // keeps the present setting.
      known.isWhole = isWhole === undefined ? known.isWhole : String(isWhole) === "true";
    } else if (keyword) {
      filter.keywords.push({
        id: world.createId(),
        keyword: String(keyword),
        isWhole: String(isWhole) === "true",
      });
    }
  }
  // Sent once per write, after all keywords are in place, not once per keyword.
  world.tell({ type: "filters", actor: filter.owner });
}

export const filterRoutes: ApiRoutes = {
  "GET /api/v2/filters": (ask) => {
    const viewer = requireViewer(ask).uri;
    return getFilters(ask.world)
      .filter(({ owner }) => owner === viewer)
      .map((filter) => showFilter(ask.server, filter));
  },
  "POST /api/v2/filters": (ask) => {
    const filter: Filter = {
      id: ask.world.createId(),
      owner: requireViewer(ask).uri,
      title: "",
      context: [],
      expiresAtMs: null,
      action: "warn",
      keywords: [],
      statuses: [],
    };
    // Comes before the push, so refused input leaves no half-made filter in the list.
    write(ask, filter);
    getFilters(ask.world).push(filter);
    return showFilter(ask.server, filter);
  },
  "GET /api/v2/filters/:id": (ask) => showFilter(ask.server, find(ask)),
  "PUT /api/v2/filters/:id": (ask) => {
    const filter = find(ask);
    write(ask, filter);
    return showFilter(ask.server, filter);
  },
  "DELETE /api/v2/filters/:id": (ask) => {
    const filters = getFilters(ask.world);
    // Has to precede the splice: for an unknown filter it throws, while an index of -1 would
    // remove the last filter.
    const filter = find(ask);
    filters.splice(filters.indexOf(filter), 1);
    ask.world.tell({ type: "filters", actor: filter.owner });
    return {};
  },
  "POST /api/v2/filters/:id/statuses": (ask) => {
    const filter = find(ask);
    // The filter stores the post's address; the answer turns it back into this server's id.
    const post = ask.server.getPostUri(ask.input.text("status_id") ?? "");
    if (!post) throw notFound();
    const entry = { id: ask.world.createId(), post };
    filter.statuses.push(entry);
    return { id: entry.id, status_id: ask.server.getId(post) };
  },
};
