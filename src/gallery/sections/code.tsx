import {
  CodeBlock,
  CodeBlockActions,
  CodeBlockCopyButton,
  CodeBlockDownloadButton,
  CodeBlockFilename,
  CodeBlockHeader,
  CodeBlockTitle,
} from "@velto/ui/components/code-block";
import { FileText16 } from "@velto/ui/components/icons/16px/file-text";
import type { GallerySection } from "../section";

const XML = `<?xml version="1.0" encoding="UTF-8"?>
<Findings CaseNumber="2026-0417">
  <!-- Both borrowers are employed. -->
  <Recommendation>Approve/Eligible</Recommendation>

  <Message Code="0012" Severity="Verification">
    Obtain the most recent pay stub &amp; W-2 for Dana Whitfield.
  </Message>
  <Ratio Name="HousingExpense">28.40</Ratio>
  <Ratio Name="TotalExpense">41.20</Ratio>
</Findings>
`;

const PLAIN = `LOAN FINDINGS REPORT

1  The loan is eligible for delivery.
2  Verify <two> months of reserves.
`;

function Code() {
  return (
    <div className="flex max-w-3xl flex-col gap-6">
      <CodeBlock code={XML} language="xml" showLineNumbers>
        <CodeBlockHeader>
          <CodeBlockTitle>
            <FileText16 className="size-3.5" />
            <CodeBlockFilename>findings.xml</CodeBlockFilename>
          </CodeBlockTitle>
          <CodeBlockActions>
            <CodeBlockCopyButton aria-label="Copy findings" />
            <CodeBlockDownloadButton fileName="findings.xml" mimeType="application/xml" />
          </CodeBlockActions>
        </CodeBlockHeader>
      </CodeBlock>
      <CodeBlock code={PLAIN} language="text" showLineNumbers />
      <CodeBlock code="const rate = 6.125;" language="typescript" />
      <CodeBlock code="No such language, so it stays plain." language="nonsense" />
    </div>
  );
}

export const section: GallerySection = { title: "Code", group: "Conversation", Component: Code };
