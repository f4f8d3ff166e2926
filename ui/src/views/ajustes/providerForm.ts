import type { AiProviderKind, ProviderEntry, ProviderSaveArgs } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { readNumber, writeNumber } from "../../kit/numbers";

// By which it is found again, with what could not be read of it.
export const PROVIDER_FORM = "proveedor sin guardar";

// What the user has typed, with prices as texts: an empty one is none.
export type ProviderForm = Required<
    Omit<ProviderSaveArgs, "id" | "input_price_per_mtok" | "output_price_per_mtok">
> & {
    id?: string;
    base_url: string;
    task_models: Record<string, string>;
    timeout_secs: number;
    max_output_tokens: number;
    inputPrice: string;
    outputPrice: string;
    rationale: string;
};

export async function defaultsOf(kind: AiProviderKind) {
    const { label, base_url, model, task_models, rationale } = await rpc("ai.provider_defaults", { kind });
    return { kind, label, base_url, model, task_models, rationale };
}

export async function newForm(kind: AiProviderKind): Promise<ProviderForm> {
    return {
        ...(await defaultsOf(kind)),
        enabled: true,
        tasks: [],
        timeout_secs: 120,
        max_output_tokens: 8000,
        inputPrice: "",
        outputPrice: "",
    };
}

const shownPrice = (price: number | null) => (price === null ? "" : writeNumber(price));

export function formOf({ config, capabilities, task_models }: ProviderEntry): ProviderForm {
    const { has_key: _, ...kept } = config;
    return {
        ...kept,
        task_models,
        inputPrice: shownPrice(capabilities.input_price_per_mtok),
        outputPrice: shownPrice(capabilities.output_price_per_mtok),
        rationale: "",
    };
}

export function savedForm({
    inputPrice,
    outputPrice,
    rationale: _,
    ...form
}: ProviderForm): ProviderSaveArgs {
    return {
        ...form,
        task_models: Object.fromEntries(Object.entries(form.task_models).filter(([, model]) => model.trim())),
        input_price_per_mtok: readNumber(inputPrice) ?? undefined,
        output_price_per_mtok: readNumber(outputPrice) ?? undefined,
    };
}
