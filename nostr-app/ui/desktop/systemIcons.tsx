import type { ComponentProps } from "react";

/** One colour, that of the text around it. */
function SystemIcon({ path, ...props }: ComponentProps<"svg"> & { path: string }) {
  return (
    <svg
      viewBox="0 0 24 24"
      width="24"
      height="24"
      fill="currentColor"
      fillRule="evenodd"
      aria-hidden
      {...props}
    >
      <path d={path} />
    </svg>
  );
}

interface IconProps {
  className?: string;
}

/** A window with its three round buttons. */
export const MacOsIcon = ({ className }: IconProps) => (
  <SystemIcon
    className={className}
    path="M4 3h16a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H4a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3ZM3 9.5V18a1 1 0 0 0 1 1h16a1 1 0 0 0 1-1V9.5ZM5 5.1a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Zm3.8 0a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Zm3.8 0a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Z"
  />
);

export const WindowsIcon = ({ className }: IconProps) => (
  <SystemIcon
    className={className}
    path="M3 3h8.4v8.4H3ZM12.6 3H21v8.4h-8.4ZM3 12.6h8.4V21H3ZM12.6 12.6H21V21h-8.4Z"
  />
);

/** A penguin, seen from the front. */
export const LinuxIcon = ({ className }: IconProps) => (
  <SystemIcon
    className={className}
    path="M12 1.5c-2.9 0-4.6 2.1-4.6 5 0 2 .1 2.9-1 4.6-1.300 2-2.300 4-2.300 6.100l-1.700 2.300c-.5.7-.2 1.500.6 1.800l3.600 1.100c1 .3 2-.1 2.500-1h5.800c.5.9 1.500 1.300 2.500 1l3.600-1.100c.8-.3 1.100-1.100.6-1.800l-1.700-2.300c0-2.100-1-4.100-2.300-6.100-1.100-1.700-1-2.600-1-4.600 0-2.900-1.700-5-4.600-5Zm-1.900 4.200a1 1.200 0 1 1 0 2.400 1 1.200 0 0 1 0-2.400Zm3.800 0a1 1.200 0 1 1 0 2.400 1 1.200 0 0 1 0-2.400ZM12 8.600l2.200 1.200L12 11.300 9.800 9.800ZM12 12.600c2.700 0 4.300 2.200 4.300 4.700 0 1.200-.5 2.100-1.200 2.700H8.900c-.7-.6-1.200-1.500-1.200-2.700 0-2.500 1.600-4.700 4.300-4.700Z"
  />
);
