import { LEAD_SOURCE_PRESETS, SLUG_PATTERN, toSlug } from "@velto/leads/lead-sources";
import { LONGEST } from "@velto/definitions/limits";
import { Button } from "@velto/ui/components/button";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input } from "@velto/ui/components/input";
import { Listbox, ListboxOption } from "@velto/ui/components/listbox";
import { SelectButton } from "@velto/ui/components/select";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { APP_COLOR, type AppColor } from "@velto/utils/app-color";
import { title } from "@velto/utils/title";
import { useState } from "react";
import { DialogForm } from "@/components/form/dialog-form";
import { OptionPicker } from "@/components/inputs/option-picker";
import { useCreateLeadSource } from "./lead-source-writes";
import { type LeadSourceMode, type LeadSourceValues, returnCreateLeadSource } from "./open-create-lead-source";

interface CreateLeadSourceFormProps {
  onDone: () => void;
  initialValues?: Pick<LeadSourceValues, "name" | "slug" | "color"> | undefined;
  initialMode?: LeadSourceMode | undefined;
}

const COLORS = APP_COLOR.map((color) => ({ value: color, label: title(color), icon: <ColorDot color={color} /> }));

function ColorDot({ color }: { color: AppColor }) {
  return (
    <span
      aria-hidden="true"
      className="me-2 inline-block size-3 shrink-0 rounded-full align-[-1px]"
      style={{ background: `var(--color-app-${color.replace(" ", "-")})` }}
    />
  );
}

/** A new source of leads: one of the well-known companies, or another one. */
export function CreateLeadSourceForm({ onDone, initialValues, initialMode = "preset" }: CreateLeadSourceFormProps) {
  const [values, setValues] = useState<LeadSourceValues>({
    name: "",
    slug: "",
    color: "blue",
    ...initialValues,
    mode: initialMode,
  });
  const { mode, name, slug, color } = values;
  const change = (next: Partial<LeadSourceValues>) => setValues({ ...values, ...next });
  const create = useCreateLeadSource(returnCreateLeadSource);

  const submit = () => {
    void create(values);
    onDone();
  };
  return (
    <DialogForm noValidate={false} onSubmit={submit}>
      <DialogBody>
        <Tabs
          className="gap-5"
          value={mode}
          onValueChange={(next: LeadSourceMode) => change({ mode: next, name: "", slug: "" })}
        >
          <TabsList aria-label="Lead Source Type">
            <TabsTab value="preset">Preset</TabsTab>
            <TabsTab value="custom">Custom</TabsTab>
          </TabsList>
          <TabsPanel value="preset">
            <Field>
              <FieldLabel>Preset</FieldLabel>
              <Listbox
                aria-label="Preset"
                value={slug || null}
                onValueChange={(chosen) => {
                  const preset = LEAD_SOURCE_PRESETS.find((each) => each.slug === chosen);
                  if (preset) change({ name: preset.name, slug: preset.slug, color: preset.defaultColor });
                }}
              >
                {LEAD_SOURCE_PRESETS.map((preset) => (
                  <ListboxOption key={preset.slug} value={preset.slug}>
                    {preset.name}
                  </ListboxOption>
                ))}
              </Listbox>
            </Field>
          </TabsPanel>
          <TabsPanel value="custom" className="flex flex-col gap-5">
            <Field>
              <FieldLabel>Name</FieldLabel>
              <Input
                required
                maxLength={LONGEST.leadSourceName}
                value={name}
                onValueChange={(text) => change({ name: text, slug: toSlug(text) })}
              />
            </Field>
            <Field>
              <FieldLabel>Slug</FieldLabel>
              <Input
                required
                pattern={SLUG_PATTERN}
                maxLength={LONGEST.leadSourceName}
                value={slug}
                onValueChange={(text) => change({ slug: text })}
              />
            </Field>
          </TabsPanel>
          <Field>
            <FieldLabel>Color</FieldLabel>
            <OptionPicker
              label="Color"
              placeholder="Search Colors…"
              options={COLORS}
              value={color}
              onValueChange={(_, option) => change({ color: option.value })}
              trigger={<SelectButton className="w-full" />}
            >
              <ColorDot color={color} />
              {title(color)}
            </OptionPicker>
          </Field>
        </Tabs>
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit" disabled={!name.trim() || !slug}>
          Create Lead Source
        </Button>
      </DialogFooter>
    </DialogForm>
  );
}
