import { type ComponentType, lazy, Suspense } from "react";

/** A component whose code is loaded when it is drawn first. */
export function dynamic<Props extends object>(
  load: () => Promise<ComponentType<Props> | { default: ComponentType<Props> }>,
  { loading: Loading }: { loading?: ComponentType } = {},
): ComponentType<Props> {
  const create = () =>
    lazy(async () => {
      try {
        const module = await load();
        return "default" in module ? module : { default: module };
      } catch (error) {
        // Opened again, it is loaded again.
        Loaded = create();
        throw error;
      }
    }) as unknown as ComponentType<Props>;
  let Loaded = create();
  return function Dynamic(props: Props) {
    "use no memo";
    return (
      <Suspense fallback={Loading && <Loading />}>
        <Loaded {...props} />
      </Suspense>
    );
  };
}
