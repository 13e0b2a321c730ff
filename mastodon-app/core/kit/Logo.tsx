import { settings } from "../../settings.ts";

export interface LogoProps {
  /** Width and height in pixels */
  size?: number;
}

/** An m of two arches, with a lamp under the second. */
export function Logo({ size = 64 }: LogoProps) {
  return (
    <svg width={size} height={size} viewBox="0 0 64 64" role="img" aria-label={settings.MIRELO_CLIENT_NAME}>
      <rect width="64" height="64" rx="15" fill="#0a6450" />
      <path
        fill="none"
        stroke="#fff"
        stroke-width="6"
        stroke-linecap="round"
        d="M15 47V27a8.5 8.5 0 0 1 17 0v20M32 27a8.5 8.5 0 0 1 17 0v20"
      />
      <circle cx="40.5" cy="38" r="4" fill="#f3ba52" />
    </svg>
  );
}
