/** Widths of dialogs and alerts. */
export const sizes = {
  xs: "var(--container-xs)",
  sm: "var(--container-sm)",
  md: "var(--container-md)",
  lg: "var(--container-lg)",
  xl: "var(--container-xl)",
  "2xl": "var(--container-2xl)",
  "3xl": "var(--container-3xl)",
  "4xl": "var(--container-4xl)",
  "5xl": "var(--container-5xl)",
} as const;

export type ContainerSize = keyof typeof sizes;
