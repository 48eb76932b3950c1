import type { ComponentType } from "react";

/** One page of the gallery; every file in `sections` exports one as `section`. */
export type GallerySection = {
  title: string;
  /** Heading in the list under which the section stands. */
  group: string;
  Component: ComponentType;
};
