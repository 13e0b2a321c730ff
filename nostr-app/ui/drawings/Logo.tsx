/** The client's mark. Its class gives size and colour. */
export function Logo({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 1080 1228" fill="currentColor" className={className} aria-hidden>
      <path
        fillRule="evenodd"
        d="M1080 0H540C242 0 0 275 0 614S242 1228 540 1228S1080 953 1080 614zM1080 0H690C475 0 300 199 300 444S475 887 690 887S1080 688 1080 444zM1080 0H820C676 0 560 132 560 296S676 591 820 591S1080 459 1080 296z"
      />
    </svg>
  );
}
