import type { ComponentType } from "react";

/** One page of the gallery; every file in `sections` exports one as `section`. */
export type GallerySection = {
  title: string;
  /** The heading under which the section is listed. */
  group: string;
  Component: ComponentType;
};
