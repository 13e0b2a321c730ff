/*
 * Shows a relay's icon at a fixed size, with a server symbol when there is no address for one or
 * when its picture fails.
 */
import { Server } from "lucide-react";
import { useFetchRelayInfo } from "../../providers/hooks/useFetchRelayInfo.ts";
import { joinClasses } from "../joinClasses.ts";
import { Image } from "./Image.tsx";
import "./RelayIcon.css";

interface RelayIconProps {
  /** Of the relay. */
  url?: string | undefined;
  className?: string;
}

const SIZE = { width: 20, height: 20 };

function getSiteIcon(relayUrl: string): string | undefined {
  if (!URL.canParse(relayUrl)) return undefined;
  const { protocol, host } = new URL(relayUrl);
  // A wss relay maps to https, others to http. The host keeps its port, while path and query are
  // dropped.
  return `${protocol === "wss:" ? "https:" : "http:"}//${host}/favicon.ico`;
}

/** The picture that a relay gives of itself, or its site's. */
export function RelayIcon({ url = "", className }: RelayIconProps) {
  const { relayInfo } = useFetchRelayInfo(url);
  // An empty icon in the relay's information also falls back to the site's.
  const icon = relayInfo?.icon || getSiteIcon(url);
  const placeholder = <Server aria-hidden />;
  const classes = joinClasses("relay-icon", className);
  if (!icon) return <span className={classes}>{placeholder}</span>;
  return (
    <Image
      image={{ url: icon, dim: SIZE }}
      errorPlaceholder={placeholder}
      classNames={{ wrapper: classes }}
    />
  );
}
