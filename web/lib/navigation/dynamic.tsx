import { type ComponentType, lazy, Suspense } from "react";

/** A component whose code is loaded when it is drawn first. */
export function dynamic<Props extends object>(
  load: () => Promise<ComponentType<Props> | { default: ComponentType<Props> }>,
  { loading: Loading }: { loading?: ComponentType } = {},
): ComponentType<Props> {
  const Loaded = lazy(async () => {
    const module = await load();
    return "default" in module ? module : { default: module };
  }) as unknown as ComponentType<Props>;
  return function Dynamic(props: Props) {
    return (
      <Suspense fallback={Loading && <Loading />}>
        <Loaded {...props} />
      </Suspense>
    );
  };
}
