import type { BrandKit, BrandState, KitDerivation } from "../../../api/contracts";
import type { Brand } from "../useBrand";

// What each step is given.
export type StepProps = {
    kit: BrandKit;
    set: Brand["form"]["set"];
    state: BrandState;
    // Nothing until it is worked out for the first time.
    derived: KitDerivation | undefined;
    brand: Brand;
};
