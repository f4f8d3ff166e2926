import type { Affiliation, BrandProfile } from "../../api/contracts";
import { RpcError, rpc } from "../../api/rpc";
import { useForm } from "../../hooks/useForm";
import { useMethod } from "../../hooks/useMethod";

const NO_AFFILIATION: Affiliation = {
    organization: "",
    role: null,
    department: null,
    start_year: null,
    end_year: null,
    origin: "MANUAL",
};

// What was typed of an affiliation and not added yet belongs to the form: it is saved with the rest.
type Edited = { profile: BrandProfile; affiliation: Affiliation };

const edit = (profile: BrandProfile): Edited => ({ profile, affiliation: NO_AFFILIATION });

function finished({ profile, affiliation }: Edited): BrandProfile {
    const organization = affiliation.organization.trim();
    if (!organization && (affiliation.role || affiliation.start_year || affiliation.end_year))
        throw new RpcError({
            code: "INVALID_INPUT",
            message: "A la afiliación que has empezado le falta la organización.",
            recovery: "Escríbela en «Perfil profesional», o borra el cargo y los años, y vuelve a guardar.",
            retryable: false,
        });
    if (!organization) return profile;
    return { ...profile, affiliations: [...profile.affiliations, { ...affiliation, organization }] };
}

// The author's profile as it is being edited, for all tabs that show a part of it.
export function useProfileForm() {
    const { data, error, refetch } = useMethod(
        "editorial.profile_get",
        {},
        { changes: ["brand_profile", "identity"] },
    );
    const form = useForm("perfil", { data: data && edit(data), refetch }, (edited, before) =>
        rpc("editorial.profile_save", { profile: finished(edited), before: before.profile }),
    );
    return {
        // For Loaded.
        from: { data: form.value, error, refetch },
        isChanged: form.isChanged,
        save: form.save,
        discard: form.discard,
        set: (changes: Partial<BrandProfile>) =>
            form.set(({ profile }) => ({ profile: { ...profile, ...changes } })),
        setVoice: (changes: Partial<BrandProfile["voice"]>) =>
            form.set(({ profile }) => ({
                profile: { ...profile, voice: { ...profile.voice, ...changes } },
            })),
        setAffiliation: (changes: Partial<Affiliation>) =>
            form.set(({ affiliation }) => ({ affiliation: { ...affiliation, ...changes } })),
        addAffiliation: () => form.set((edited) => edit(finished(edited))),
    };
}

export type ProfileForm = ReturnType<typeof useProfileForm>;
