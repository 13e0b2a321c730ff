import { type ReactNode, useMemo, useState } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { toReachableUrl } from "../../services/util/practiceNames.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { faviconCandidateUrls } from "./faviconCandidateUrls.ts";
import "./Favicon.css";

interface FaviconProps {
  /** A host name. */
  domain: string;
  className?: string | undefined;
  /** Stands there until the icon does, and when there is none. */
  fallback?: ReactNode;
}

/** The icon of a site. */
export function Favicon({ domain, className, fallback = null }: FaviconProps) {
  const { faviconUrlTemplate } = useContentPolicy();
  const urls = useMemo(
    () => faviconCandidateUrls(faviconUrlTemplate, `https://${domain}`),
    [faviconUrlTemplate, domain],
  );
  return <FirstPicture key={urls.join(" ")} urls={urls} className={className} fallback={fallback} />;
}

/** The place of the first address that has a picture, so that a list doesn't look for it again in each of its rows. */
const foundPlaces = new BoundedMap<string, number>({ maxSize: 500 });

function FirstPicture({ urls, className, fallback }: Omit<FaviconProps, "domain"> & { urls: string[] }) {
  const [first = ""] = urls;
  const [place, setPlace] = useState(() => foundPlaces.get(first) ?? 0);
  const [isLoaded, setIsLoaded] = useState(false);
  const url = urls[place];

  if (url === undefined) return fallback;
  return (
    <>
      {!isLoaded && fallback}
      <img
        src={URL.canParse(url) ? toReachableUrl(url).href : url}
        alt=""
        decoding="async"
        draggable={false}
        className={joinClasses("favicon", className)}
        data-pending={!isLoaded || undefined}
        onLoad={() => {
          foundPlaces.set(first, place);
          setIsLoaded(true);
        }}
        onError={() => {
          // Without a network no icon comes, and the next drawing begins anew.
          if (navigator.onLine) foundPlaces.set(first, place + 1);
          setPlace(place + 1);
        }}
      />
    </>
  );
}
