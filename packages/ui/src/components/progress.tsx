import { Progress as ProgressPrimitive } from "@base-ui/react/progress";

/** A bar that fills as work advances and turns green at its end. */
export function Progress({ className: _className, ...props }: ProgressPrimitive.Root.Props) {
  return (
    <ProgressPrimitive.Root data-slot="progress" {...props} className="w-full">
      <ProgressPrimitive.Track className="h-1 w-full overflow-hidden rounded-full bg-neutral-200 dark:bg-neutral-600">
        <ProgressPrimitive.Indicator className="bg-[#00AEED] transition-all duration-500 data-complete:bg-[#62C99B] data-indeterminate:w-full data-indeterminate:animate-pulse" />
      </ProgressPrimitive.Track>
    </ProgressPrimitive.Root>
  );
}
