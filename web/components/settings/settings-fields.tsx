import { Skeleton } from "@velto/ui/components/block-skeleton";
import { FieldDescription, FieldLabel, HorizontalField, HorizontalFieldText } from "@velto/ui/components/field";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import {
  SettingsCard,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardTitle,
} from "./settings-card";

interface SettingsFieldsProps {
  title?: string;
  children: ReactNode;
}

/** A card with a list of settings. */
export function SettingsFields({ title, children }: SettingsFieldsProps) {
  return (
    <SettingsCard>
      {title !== undefined && (
        <SettingsCardHeader>
          <SettingsCardTitle>{title}</SettingsCardTitle>
        </SettingsCardHeader>
      )}
      <SettingsCardPanel>
        <SettingsCardList>{children}</SettingsCardList>
      </SettingsCardPanel>
    </SettingsCard>
  );
}

interface SettingsFieldProps {
  label: string;
  description?: ReactNode;
  disabled?: boolean;
  /** Shown below the setting at full width. */
  below?: ReactNode;
  /** The control, which the label names. */
  children: ReactNode;
}

/** One setting: label and description on the left, its control on the right. */
export function SettingsField({ label, description, disabled, below, children }: SettingsFieldProps) {
  return (
    <SettingsCardRow className="flex-col justify-center gap-2.5">
      <HorizontalField disabled={disabled} className="gap-x-6">
        <HorizontalFieldText>
          <FieldLabel>{label}</FieldLabel>
          {description !== undefined && <FieldDescription>{description}</FieldDescription>}
        </HorizontalFieldText>
        {children}
      </HorizontalField>
      {below}
    </SettingsCardRow>
  );
}

interface SettingsSkeletonProps {
  /** What is loading, for screen readers: "Loading profile…". */
  status: string;
  children: ReactNode;
}

/** A settings page while it loads: with its texts, but without values. */
export function SettingsSkeleton({ status, children }: SettingsSkeletonProps) {
  return (
    <>
      <output className="sr-only">{status}</output>
      <div aria-busy aria-hidden="true" inert className="flex flex-col gap-8">
        {children}
      </div>
    </>
  );
}

/** Placeholder sizes for controls that are loading. */
export const CONTROL_SKELETONS = {
  input: <Skeleton className="h-8 w-52 rounded-lg" />,
  select: <Skeleton className="h-8 w-36 rounded-lg" />,
  switch: <Skeleton className="h-5 w-8 rounded-full" />,
  button: <Skeleton className="h-8 w-28 rounded-4xl" />,
  avatar: <Skeleton className="size-8 rounded-full" />,
};

interface SettingsFieldsSkeletonProps {
  title: string;
  fields: readonly string[];
}

export const SettingsFieldsSkeleton = preloadable(function SettingsFieldsSkeleton({
  title,
  fields,
}: SettingsFieldsSkeletonProps) {
  return (
    <SettingsSkeleton status={`Loading ${title}`}>
      <SettingsFields title={title}>
        {fields.map((field) => (
          <SettingsCardRow key={field} className="flex-col items-start gap-2">
            <span className="text-sm/4 font-medium">{field}</span>
            <Skeleton className="h-6 w-full" />
          </SettingsCardRow>
        ))}
      </SettingsFields>
    </SettingsSkeleton>
  );
});
