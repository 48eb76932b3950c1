import type { PrebuiltConditionCode } from "@velto/conditions/templates";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { SquareChecklist16 } from "@velto/ui/components/icons/16px/square-checklist";
import { Input } from "@velto/ui/components/input";
import { LinkButton } from "@velto/ui/components/link-button";
import { Tabs, TabsList, TabsTab } from "@velto/ui/components/tabs";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { parseAsString, useQueryState } from "nuqs";
import { useState } from "react";
import { dynamic } from "@/lib/navigation/dynamic";
import { Link } from "@/lib/navigation/link";
import { CollectionHeading, TemplateGrid, Toolbar } from "./collection-parts";
import { TemplatesSkeleton } from "./collection-loading";
import {
  categories,
  type CategoryFilter,
  libraryTemplates,
  matchesTemplate,
  parseAsCategory,
} from "./condition-categories";
import { CONDITION_LIBRARY } from "./conditions-collection-shell";
import { LibraryTemplateCard, OwnTemplateCard } from "./template-cards";
import { useConditionTemplates } from "./use-condition-templates";

const TemplatePreview = dynamic(async () => (await import("../template/template-preview")).TemplatePreview, {
  isSoon: true,
});

/** The cards of a collection, with their filter. */
export function SettingsConditionsPageClient({ library = false }: { library?: boolean }) {
  const [filter, setFilter] = useQueryState("filter", parseAsCategory);
  const [justAddedTemplateCode] = useQueryState("justAddedTemplateCode", parseAsString);
  const [search, setSearch] = useState("");
  const [previewed, setPreviewed] = useState<PrebuiltConditionCode>();
  const { templates, isLoading } = useConditionTemplates();

  const own = templates.filter((template) => matchesTemplate(template, filter, search));
  const offered = libraryTemplates.filter((template) => matchesTemplate(template, filter, search));
  const addedCodes = new Set(templates.map(({ origin }) => origin?.code));
  const isEmpty = !library && !isLoading && templates.length === 0;

  const body = () => {
    if (!library && isLoading && own.length === 0) return <TemplatesSkeleton />;
    if (isEmpty) return <NoTemplates />;
    if ((library ? offered : own).length === 0) return <NoMatches />;
    return (
      <TemplateGrid>
        {library
          ? offered.map((template) => (
              <LibraryTemplateCard
                key={template.code}
                template={template}
                isAdded={addedCodes.has(template.code)}
                isLoading={isLoading}
                onPreview={setPreviewed}
              />
            ))
          : own.map((template) => (
              <OwnTemplateCard
                key={template._id}
                template={template}
                isNew={justAddedTemplateCode !== null && template.origin?.code === justAddedTemplateCode}
              />
            ))}
      </TemplateGrid>
    );
  };
  return (
    <>
      <CollectionHeading library={library} />
      <Toolbar>
        <Tabs value={filter} onValueChange={(value: CategoryFilter) => void setFilter(value)} className="w-fit">
          <TabsList aria-label="Template category">
            {Object.entries(categories).map(([category, name]) => (
              <TabsTab key={category} value={category} disabled={isEmpty}>
                {name}
              </TabsTab>
            ))}
          </TabsList>
        </Tabs>
        <div className="relative w-48">
          <MagnifyingGlass className="pointer-events-none absolute inset-y-0 start-3 z-10 my-auto size-4 text-muted-foreground" />
          <Input
            type="search"
            className="[&_input]:ps-9"
            aria-label="Search condition templates"
            placeholder="Search templates…"
            disabled={isEmpty}
            value={search}
            onValueChange={(text) => setSearch(text)}
          />
        </div>
      </Toolbar>
      {body()}
      {previewed && <TemplatePreview templateCode={previewed} onClose={() => setPreviewed(undefined)} />}
    </>
  );
}

function NoTemplates() {
  return (
    <Empty>
      <EmptyHeader>
        <EmptyMedia variant="icon">
          <SquareChecklist16 />
        </EmptyMedia>
        <EmptyTitle>No templates yet</EmptyTitle>
        <EmptyDescription>Browse the Velto Library or create a custom template.</EmptyDescription>
      </EmptyHeader>
      <EmptyContent className="flex-row justify-center gap-2">
        <Tip>
          {/* Disabled buttons get no pointer events, so the tooltip belongs to the element around the button. */}
          <TipTrigger render={<span />}>
            <Button variant="outline" disabled>
              Build Custom
            </Button>
          </TipTrigger>
          <TipPopup>Custom template building is not available yet.</TipPopup>
        </Tip>
        <LinkButton render={<Link href={CONDITION_LIBRARY} />}>Browse Library</LinkButton>
      </EmptyContent>
    </Empty>
  );
}

const NoMatches = () => (
  <Empty>
    <EmptyHeader>
      <EmptyTitle>No matching templates</EmptyTitle>
      <EmptyDescription>Try another search or category.</EmptyDescription>
    </EmptyHeader>
  </Empty>
);
