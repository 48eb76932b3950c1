import { type Config, createUsePuck, type FieldTransforms } from "@puckeditor/core";
import {
  blockDefaults,
  type LetterBlocks,
  type LetterBlockType,
  type LetterRoot,
  richTextFields as texts,
  rootDefaults,
} from "../document/letter-document";
import { InlineRichText } from "../sheet/inline-rich-text";
import {
  Disclaimer,
  Divider,
  Heading,
  LoanDetails,
  Letterhead,
  Logo,
  Paragraph,
  Signature,
  Spacer,
} from "../sheet/letter-blocks";
import { NO_BUILT_IN_CONTENT, renderedContent } from "../sheet/letter-content";
import { LetterPage } from "../sheet/letter-page";
import { getBlockEntry } from "./block-entries";
import {
  accentField,
  alignField,
  fontField,
  logoUrlField,
  logoWidthField,
  marginField,
  spacerHeightField,
  spacingField,
} from "./letter-inputs";

/** A text that is edited on the sheet. */
const richText = (label: string) => ({
  type: "richtext" as const,
  label,
  contentEditable: true,
  options: NO_BUILT_IN_CONTENT,
  tiptap: { extensions: renderedContent },
});

const styleFields = { align: alignField, spacing: spacingField };
const logoFields = { customUrl: logoUrlField, width: logoWidthField, ...styleFields };

const described = <Type extends LetterBlockType>(type: Type) => ({
  label: getBlockEntry(type).label,
  defaultProps: blockDefaults[type],
});

/** The blocks and the page, as configuration for the page builder. */
export const letterConfig: Config<LetterBlocks, LetterRoot> = {
  root: {
    defaultProps: rootDefaults,
    fields: { accent: accentField, font: fontField, margin: marginField },
    render: ({ accent, font, margin, children, puck }) => (
      <LetterPage accent={accent} font={font} margin={margin} editing={puck.isEditing}>
        {children}
      </LetterPage>
    ),
  },
  components: {
    Letterhead: {
      ...described("Letterhead"),
      fields: {
        company: richText(texts.Letterhead.company),
        contact: richText(texts.Letterhead.contact),
        ...styleFields,
      },
      render: Letterhead,
    },
    SquareLogo: {
      ...described("SquareLogo"),
      fields: logoFields,
      render: ({ puck, ...props }) => <Logo kind="square" {...props} editing={puck.isEditing} />,
    },
    Wordmark: {
      ...described("Wordmark"),
      fields: logoFields,
      render: ({ puck, ...props }) => <Logo kind="wordmark" {...props} editing={puck.isEditing} />,
    },
    Heading: {
      ...described("Heading"),
      fields: { body: richText(texts.Heading.body), ...styleFields },
      render: Heading,
    },
    Paragraph: {
      ...described("Paragraph"),
      fields: { body: richText(texts.Paragraph.body), ...styleFields },
      render: Paragraph,
    },
    LoanDetails: {
      ...described("LoanDetails"),
      fields: { left: richText(texts.LoanDetails.left), right: richText(texts.LoanDetails.right), ...styleFields },
      render: LoanDetails,
    },
    Signature: {
      ...described("Signature"),
      fields: { body: richText(texts.Signature.body), ...styleFields },
      render: Signature,
    },
    Disclaimer: {
      ...described("Disclaimer"),
      fields: { body: richText(texts.Disclaimer.body), ...styleFields },
      render: Disclaimer,
    },
    Divider: {
      ...described("Divider"),
      fields: { spacing: spacingField },
      render: ({ spacing, puck }) => <Divider spacing={spacing} editing={puck.isEditing} />,
    },
    Spacer: {
      ...described("Spacer"),
      fields: { height: spacerHeightField },
      render: ({ height, puck }) => <Spacer height={height} editing={puck.isEditing} />,
    },
  },
};

/** On the canvas each text has its own editor, which moves along with its block. */
export const letterFieldTransforms: FieldTransforms = {
  richtext: ({ value, componentId, propPath, propName, field, isReadOnly }) => (
    <InlineRichText
      key={`${componentId}:${propName}`}
      value={typeof value === "string" ? value : ""}
      componentId={componentId}
      propPath={propPath}
      label={field.label ?? propName}
      readOnly={isReadOnly}
    />
  ),
};

export const useLetterEditor = createUsePuck<typeof letterConfig>();
