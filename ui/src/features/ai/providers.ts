import type { ProviderEntry } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";

export const CLOUD = "vellamor";

export const useProviders = () => useMethod("ai.providers", {}, { changes: ["ai_provider"] });
export const useTaskRoutes = () => useMethod("ai.task_routing", {}, { changes: ["ai_provider"] });

export function findCloud(providers: ProviderEntry[]) {
    return providers.find(({ config }) => config.id === CLOUD);
}

export function isReady({ config }: ProviderEntry) {
    return config.enabled && config.has_key;
}

export function useLacksCloudKey() {
    const cloud = findCloud(useProviders().data ?? []);
    return cloud?.config.has_key === false;
}
