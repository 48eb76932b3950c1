import { UPLOADS } from "@velto/definitions/limits";
import { Button } from "@velto/ui/components/button";
import { Spinner } from "@velto/ui/components/spinner";
import { toastManager } from "@velto/ui/components/toast";
import { cn } from "@velto/ui/lib/parts/cn";
import { CloudUpload } from "lucide-react";
import { useRef, useState } from "react";
import { showFailure } from "@/lib/data/show-failure";

export interface ImageFacts {
  width: number;
  height: number;
  /** The chosen file, shown while it uploads. */
  previewUrl: string;
}

/** The size stored for drawings that scale to any size. */
const ANY_SIZE = 96;

const LOGO_TYPES: readonly string[] = UPLOADS.squareLogo.types;

async function readImage(file: File, previewUrl: string): Promise<ImageFacts> {
  const image = new Image();
  image.src = previewUrl;
  await image.decode();
  if (file.type === "image/svg+xml") {
    // Browsers make up a size for a drawing that states none.
    const root = new DOMParser().parseFromString(await file.text(), "image/svg+xml").documentElement;
    if (!root.hasAttribute("width") || !root.hasAttribute("height"))
      return { previewUrl, width: ANY_SIZE, height: ANY_SIZE };
  }
  return { previewUrl, width: image.naturalWidth || ANY_SIZE, height: image.naturalHeight || ANY_SIZE };
}

interface LogoUploadProps {
  id: string;
  label: string;
  shape: "square" | "rectangle";
  imageUrl: string | null;
  /** Stores the file. A failure is shown here. */
  onUpload: (file: File, facts: ImageFacts) => Promise<unknown>;
}

/** A logo with a button to replace it. */
export function LogoUpload({ id, label, shape, imageUrl, onUpload }: LogoUploadProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const isRunning = useRef(false);
  const [previewUrl, setPreviewUrl] = useState<string>();
  const isUploading = previewUrl !== undefined;

  const upload = async (file: File) => {
    if (isRunning.current) return;
    if (!LOGO_TYPES.includes(file.type)) {
      toastManager.add({
        type: "error",
        title: "Choose an Image",
        description: "Choose a PNG, JPG, WebP, or SVG image.",
      });
      return;
    }
    isRunning.current = true;
    const address = URL.createObjectURL(file);
    setPreviewUrl(address);
    try {
      await onUpload(file, await readImage(file, address));
    } catch (error) {
      showFailure(
        { title: `Couldn't Upload ${label}`, advice: "Choose a valid image & try uploading it again." },
        error,
      );
    }
    setPreviewUrl(undefined);
    isRunning.current = false;
    URL.revokeObjectURL(address);
  };

  const shown = previewUrl ?? imageUrl;
  return (
    <div className="justify-self-end">
      <input
        ref={chooser}
        id={id}
        type="file"
        hidden
        aria-label={label}
        accept={LOGO_TYPES.join(",")}
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0];
          // The same file can be chosen again.
          currentTarget.value = "";
          if (file) void upload(file);
        }}
      />
      <Button
        variant="ghost"
        aria-label={`${imageUrl ? "Replace" : "Upload"} ${label}`}
        aria-busy={isUploading}
        disabled={isUploading}
        onClick={() => chooser.current?.click()}
        className={cn(
          "group/logo relative h-10 overflow-hidden rounded-lg border p-0 disabled:opacity-100",
          shape === "square" ? "w-10" : "w-24",
        )}
      >
        {/* Drawn only as an image: an SVG file may hold a script. */}
        {shown && <img src={shown} alt="" className="size-full bg-white object-contain p-0.5" />}
        <span
          className={cn(
            "absolute inset-0 grid place-items-center bg-background/72 text-foreground",
            shown && !isUploading && "opacity-0 group-hover/logo:opacity-100 group-focus-visible/logo:opacity-100",
          )}
        >
          {isUploading ? <Spinner className="size-4" /> : <CloudUpload className="size-4" />}
        </span>
      </Button>
    </div>
  );
}
