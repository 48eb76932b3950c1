import { Markdown } from "@velto/ui/components/markdown";
import type { GallerySection } from "../section";

const ANSWER = `## Payment of a $386,000 loan

At 6.375 % over 20 years the payment is **$2,849.58**, with $$r$$ the monthly rate and $$n$$ the months:

$$
M = P\\,\\frac{r(1+r)^n}{(1+r)^n-1}
$$

\`\`\`mermaid
flowchart LR
  Application --> Underwriting --> C{Conditions?}
  C -- open --> Underwriting
  C -- met --> Closing
\`\`\`

**汉字（かっこ）**、~~削除~~ and \`Purchase\`.

| Fee | Amount |
| --- | ---: |
| Appraisal | $650.00 |

\`\`\`mermaid
This is no diagram, so it stays text.
\`\`\`
`;

const Answer = () => (
  <div className="max-w-2xl">
    <Markdown>{ANSWER}</Markdown>
  </div>
);

export const section: GallerySection = { title: "Markdown", group: "Conversation", Component: Answer };
