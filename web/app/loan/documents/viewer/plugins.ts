import { createPluginRegistration } from "@embedpdf/core";
import { PdfTextAlignment, PdfVerticalAlignment } from "@embedpdf/models";
import { AnnotationPluginPackage, LockModeType } from "@embedpdf/plugin-annotation/react";
import { DocumentManagerPluginPackage } from "@embedpdf/plugin-document-manager/react";
import { HistoryPluginPackage } from "@embedpdf/plugin-history/react";
import { InteractionManagerPluginPackage } from "@embedpdf/plugin-interaction-manager/react";
import { RenderPluginPackage } from "@embedpdf/plugin-render/react";
import { RotatePluginPackage } from "@embedpdf/plugin-rotate/react";
import { ScrollPluginPackage } from "@embedpdf/plugin-scroll/react";
import { SearchPluginPackage } from "@embedpdf/plugin-search/react";
import { SelectionPluginPackage } from "@embedpdf/plugin-selection/react";
import { ThumbnailPluginPackage } from "@embedpdf/plugin-thumbnail/react";
import { TilingPluginPackage } from "@embedpdf/plugin-tiling/react";
import { ViewportPluginPackage } from "@embedpdf/plugin-viewport/react";
import { ZoomMode, ZoomPluginPackage } from "@embedpdf/plugin-zoom/react";

/** More tabs than a member opens. Beyond the kit's own limit of ten, a document would load for ever. */
const MOST_DOCUMENTS = 100;

/** Telephones make pages of their photos that are four feet wide. These have to fit in as well. */
const LEAST_ZOOM = 0.02;

export const THUMBNAIL_WIDTH = 120;

/** `author` signs what is drawn on a document. */
export const createViewerPlugins = (author: string) => [
  createPluginRegistration(DocumentManagerPluginPackage, { maxDocuments: MOST_DOCUMENTS }),
  createPluginRegistration(ViewportPluginPackage),
  createPluginRegistration(ScrollPluginPackage),
  // What was filled in and marked before the file came here is part of it.
  createPluginRegistration(RenderPluginPackage, { withForms: true, withAnnotations: true }),
  createPluginRegistration(InteractionManagerPluginPackage),
  createPluginRegistration(ZoomPluginPackage, { defaultZoomLevel: ZoomMode.FitWidth, minZoom: LEAST_ZOOM }),
  createPluginRegistration(SelectionPluginPackage),
  createPluginRegistration(SearchPluginPackage, { showAllResults: true }),
  createPluginRegistration(HistoryPluginPackage),
  createPluginRegistration(TilingPluginPackage),
  createPluginRegistration(AnnotationPluginPackage, {
    annotationAuthor: author,
    // The file stays as it arrived. Marks lie over it, and get into the copy that a member downloads.
    autoCommit: false,
    tools: [
      // Else other programs leave the mark out when they print.
      { id: "highlight", defaults: { flags: ["print"] } },
      {
        id: "freeText",
        // Room for a sentence: what doesn't fit in isn't shown.
        clickBehavior: { enabled: true, defaultSize: { width: 220, height: 52 } },
        // The box lies around the place that was clicked, and there the words should stand.
        defaults: { textAlign: PdfTextAlignment.Center, verticalAlign: PdfVerticalAlignment.Middle },
      },
      { id: "link", categories: ["link"] },
    ],
    // A file's own links lead somewhere; a careless drag must not take them away.
    locked: { type: LockModeType.Include, categories: ["link"] },
    autoOpenLinks: false,
  }),
  createPluginRegistration(ThumbnailPluginPackage, { width: THUMBNAIL_WIDTH }),
  createPluginRegistration(RotatePluginPackage),
];
