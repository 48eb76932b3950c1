import type { ReactNode } from "react";
import { type DropzoneOptions, useDropzone } from "react-dropzone";
import { cn } from "../lib/parts/cn";
import { Button } from "./button";
import { Text } from "./text";

export type DropZoneProps = DropzoneOptions & {
  /** Small text under the prompt, such as what the file must hold. */
  footnote?: ReactNode;
  className?: string;
};

/** Takes files that are dropped on it or picked. A press anywhere opens the system's dialog. */
export function DropZone({ footnote, className, ...options }: DropZoneProps) {
  // The button inside is what the keyboard reaches.
  const { acceptedFiles, getInputProps, getRootProps } = useDropzone({ noKeyboard: true, ...options });
  return (
    <div
      {...getRootProps()}
      data-slot="drop-zone"
      className={cn(
        "flex min-h-32 w-full cursor-default flex-col items-center justify-center rounded-md border border-dashed border-neutral-950/10 p-4 transition-colors duration-200 ease-kit hover:border-neutral-950/20 active:border-neutral-950/30 dark:border-white/15 dark:hover:border-white/25 dark:active:border-white/35",
        className,
      )}
    >
      <input {...getInputProps()} />
      {acceptedFiles.length === 0 && <Text>Drag and drop or click to upload</Text>}
      {footnote && <Text className="mt-1.5 text-xs!">{footnote}</Text>}
      <Button variant="outline" className="mt-3">
        Select file(s)
      </Button>
      {acceptedFiles.length > 0 && (
        <div className="mt-3 flex max-w-full flex-wrap items-center justify-center gap-3 py-1.5">
          {acceptedFiles.map((file) => (
            <Text key={`${file.name} ${file.size} ${file.lastModified}`} className="truncate">
              {file.name}
            </Text>
          ))}
        </div>
      )}
    </div>
  );
}
