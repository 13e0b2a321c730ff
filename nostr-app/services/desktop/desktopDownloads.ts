/*
 * Lists the builds offered for desktop computers and makes their download addresses from the
 * configured releases page. The file names bear no version, so the list can stay the same from one
 * release to the next while the names do.
 */
import { config } from "../config.ts";

/** The web page of the latest builds for desktop computers. */
export const DESKTOP_RELEASES_URL = config.desktopReleasesUrl;

export interface DesktopDownload {
  system: "macos" | "windows" | "linux";
  label: string;
  format: string;
  fileName: string;
}

/**
 * Neither `system` nor `label` is unique, as Linux has two formats for each processor; `fileName`
 * tells entries apart.
 */
export const DESKTOP_DOWNLOADS: readonly DesktopDownload[] = [
  { system: "macos", label: "macOS", format: "DMG · Apple Silicon", fileName: "Corvane-mac-arm64.dmg" },
  {
    system: "windows",
    label: "Windows",
    format: "Installer (.exe) · x64",
    fileName: "Corvane-windows-x64.exe",
  },
  {
    system: "linux",
    label: "Linux x64",
    format: "AppImage · x86_64",
    fileName: "Corvane-linux-x86_64.AppImage",
  },
  {
    system: "linux",
    label: "Linux arm64",
    format: "AppImage · arm64",
    fileName: "Corvane-linux-arm64.AppImage",
  },
  {
    system: "linux",
    label: "Linux x64",
    format: "Debian / Ubuntu (.deb) · amd64",
    fileName: "Corvane-linux-amd64.deb",
  },
  {
    system: "linux",
    label: "Linux arm64",
    format: "Debian / Ubuntu (.deb) · arm64",
    fileName: "Corvane-linux-arm64.deb",
  },
];

/**
 * The name is appended unescaped, and the base must come without a final slash.
 */
export const getDesktopDownloadUrl = (fileName: string) => `${DESKTOP_RELEASES_URL}/download/${fileName}`;
