import { Download, ExternalLink } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import {
  DESKTOP_DOWNLOADS,
  DESKTOP_RELEASES_URL,
  type DesktopDownload,
  getDesktopDownloadUrl,
} from "../../services/desktop/desktopDownloads.ts";
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from "../overlays/Dialog.tsx";
import { LinuxIcon, MacOsIcon, WindowsIcon } from "./systemIcons.tsx";
import "./DesktopDownloadDialog.css";

const ICONS = { macos: MacOsIcon, windows: WindowsIcon, linux: LinuxIcon };

export function DesktopDownloadOption({ option }: { option: DesktopDownload }) {
  const Icon = ICONS[option.system];
  return (
    <a
      className="desktop-download"
      href={getDesktopDownloadUrl(option.fileName)}
      target="_blank"
      rel="noopener noreferrer"
    >
      <Icon className="desktop-download-system" />
      <span className="desktop-download-text">
        <strong>{option.label}</strong>
        <small>{option.format}</small>
      </span>
      <Download className="desktop-download-arrow" aria-hidden />
    </a>
  );
}

interface DesktopDownloadDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

export function DesktopDownloadDialog(props: DesktopDownloadDialogProps) {
  const t = useMessages();
  return (
    <Dialog {...props}>
      <DialogContent className="desktop-download-dialog">
        <DialogHeader>
          <DialogTitle>{t("Download Corvane Desktop")}</DialogTitle>
          <DialogDescription>{t("Pick a build for your operating system.")}</DialogDescription>
        </DialogHeader>
        {DESKTOP_DOWNLOADS.map((option) => (
          <DesktopDownloadOption key={option.fileName} option={option} />
        ))}
        <a
          className="desktop-download-all"
          href={DESKTOP_RELEASES_URL}
          target="_blank"
          rel="noopener noreferrer"
        >
          {t("View all releases on GitHub")}
          <ExternalLink aria-hidden />
        </a>
      </DialogContent>
    </Dialog>
  );
}
