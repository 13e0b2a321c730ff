import { parseURL, toUnicode } from "../../core/util/domain.ts";

/** An address as people read it, with a place to break it between host and path. */
export function PrettyAddress({ url }: { url: string }) {
  const address = parseURL(url);
  if (!address) return null;
  return (
    <>
      <span class="more-insignificant">{toUnicode(address.host)}/</span>
      <wbr />
      {address.pathname.replace(/^\/|\/$/g, "")}
    </>
  );
}
