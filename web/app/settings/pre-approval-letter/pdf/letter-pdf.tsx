// The renderer calls these components as plain functions, outside of any page.
"use no memo";

import { Document, type FontRegistration, Image, Page, type Style, View } from "@formepdf/react";
import Color from "colorjs.io";
import type { LetterBlock, LetterDocument } from "../document/letter-document";
import type { LetterValues } from "../document/letter-fields";
import { DEFAULT_ACCENT, type LetterBranding } from "../document/organization-defaults";
import type { LogoImage } from "./load-logo";
import { familyWithOthers } from "./letter-fonts";
import { PdfRichText, pt } from "./pdf-rich-text";

const TEXT = "#303a36";
const QUIET = "#68736d";
const LINE_HEIGHT = 1.65;

/** A colour in the renderer's format. Invalid colours fall back to the default, as on the sheet. */
function toHex(color: string): string {
  try {
    return new Color(color).to("srgb").toGamut().toString({ format: "hex", collapse: false });
  } catch {
    return DEFAULT_ACCENT;
  }
}

/** The accent mixed 5 % into white. */
export function accentBackground(accent: string): string {
  if (!/^#[\da-f]{6}$/i.test(accent)) return "#f6f8f7";
  const mix = (start: number) => {
    const channel = Number.parseInt(accent.slice(start, start + 2), 16);
    return Math.floor(channel * 0.05 + 242.25 + 0.5)
      .toString(16)
      .padStart(2, "0");
  };
  return `#${mix(1)}${mix(3)}${mix(5)}`;
}

interface Drawing {
  accent: string;
  values: Partial<LetterValues>;
  image: LogoImage | undefined;
}

const POSITIONS = { left: "flex-start", center: "center", right: "flex-end" } as const;

function Block({ block, accent, values, image }: Drawing & { block: LetterBlock }) {
  const { type, props } = block;
  switch (type) {
    case "SquareLogo":
    case "Wordmark":
      return (
        image && (
          <View style={{ alignItems: POSITIONS[props.align] }}>
            <Image
              src={image.src}
              width={pt(image.width)}
              height={pt(image.height)}
              alt={values["organization.name"]}
            />
          </View>
        )
      );
    case "Letterhead": {
      const textAlign = props.align;
      const company: Style = { textAlign, color: accent, fontSize: pt(21), fontWeight: 700, letterSpacing: pt(-0.5) };
      const contact: Style = { textAlign, color: QUIET, fontSize: pt(11), lineHeight: 1.9 };
      return (
        <>
          <PdfRichText value={props.company} values={values} style={{ ...company, lineHeight: LINE_HEIGHT }} />
          <View style={{ marginTop: pt(7) }}>
            <PdfRichText value={props.contact} values={values} style={contact} paragraphGap={0} />
          </View>
          <View style={{ height: pt(3), marginTop: pt(24), backgroundColor: accent }} />
        </>
      );
    }
    case "Heading": {
      const look: Style = {
        color: accent,
        fontFamily: familyWithOthers("Times"),
        fontSize: pt(33),
        letterSpacing: pt(-1),
        lineHeight: 1.22,
      };
      return <PdfRichText value={props.body} values={values} style={{ ...look, textAlign: props.align }} />;
    }
    case "LoanDetails": {
      const details = {
        values,
        details: true,
        paragraphGap: 4,
        style: { fontSize: pt(12), lineHeight: LINE_HEIGHT, textAlign: props.align },
        strongStyle: { color: accent, fontSize: pt(16) },
      };
      return (
        <View
          wrap={false}
          style={{
            flexDirection: "row",
            gap: pt(24),
            paddingVertical: pt(22),
            paddingHorizontal: pt(26),
            borderRadius: pt(4),
            backgroundColor: accentBackground(accent),
          }}
        >
          {[props.left, props.right].map((value, index) => (
            <View key={index} style={{ flex: 1 }}>
              <PdfRichText value={value} {...details} />
            </View>
          ))}
        </View>
      );
    }
    case "Signature":
      return (
        <PdfRichText
          value={props.body}
          values={values}
          style={{ fontSize: pt(12), lineHeight: LINE_HEIGHT, textAlign: props.align }}
          strongStyle={{ color: accent, fontSize: pt(15) }}
        />
      );
    case "Disclaimer":
      return (
        <PdfRichText
          value={props.body}
          values={values}
          style={{ color: QUIET, fontSize: pt(9), lineHeight: LINE_HEIGHT, textAlign: props.align }}
        />
      );
    case "Paragraph":
      return <PdfRichText value={props.body} values={values} style={{ textAlign: props.align }} />;
    case "Divider":
    case "Spacer":
      return null;
    default:
      return type satisfies never;
  }
}

/** A block with the space below it. Only running text may continue on the next page. */
function PlacedBlock(props: Drawing & { block: LetterBlock }) {
  const { block } = props;
  if (block.type === "Spacer") return <View style={{ height: pt(block.props.height) }} />;
  const marginBottom = pt(block.props.spacing);
  if (block.type === "Divider") {
    return <View style={{ borderTopWidth: pt(1), borderTopColor: "#e1e5e2", marginBottom }} />;
  }
  return (
    <View wrap={block.type === "Paragraph" || block.type === "Disclaimer"} style={{ marginBottom }}>
      <Block {...props} />
    </View>
  );
}

interface LetterPdfProps {
  data: LetterDocument;
  values: Partial<LetterValues>;
  branding: LetterBranding;
  /** Images by block id. */
  images?: ReadonlyMap<string, LogoImage>;
  fonts?: FontRegistration[];
}

/** The whole letter, with the same measures as the sheet's styles. */
export function LetterPdf({ data, values, branding, images = new Map(), fonts }: LetterPdfProps) {
  const { accent = "brand", font, margin = "72" } = data.root.props ?? {};
  const color = toHex(accent === "brand" ? branding.accent : accent);
  return (
    <Document
      title="Pre-Approval Letter"
      author={values["organization.name"]}
      lang="en-US"
      tagged
      fonts={fonts}
      style={{
        color: TEXT,
        fontFamily: familyWithOthers(font === "serif" ? "Times" : "Helvetica"),
        fontSize: pt(14),
        lineHeight: LINE_HEIGHT,
        lineBreaking: "greedy",
      }}
    >
      <Page size="Letter" margin={pt(Number(margin))}>
        {data.content.map((block) => (
          <PlacedBlock
            key={block.props.id}
            block={block}
            accent={color}
            values={values}
            image={images.get(block.props.id)}
          />
        ))}
      </Page>
    </Document>
  );
}
