import { create } from "zustand";
import type { ProviderEntry } from "../../api/contracts";
import { useShell } from "../../hooks/program";
import { useMethod } from "../../hooks/useMethod";
import type { BadgeTone } from "../../kit/Badge";

export const CLOUD = "vellamor";

export const useProviders = () => useMethod("ai.providers", {}, { changes: ["ai_provider"] });
export const useTaskRoutes = () => useMethod("ai.task_routing", {}, { changes: ["ai_provider"] });

export function findCloud(providers: ProviderEntry[]) {
    return providers.find(({ config }) => config.id === CLOUD);
}

export function isReady({ config }: ProviderEntry) {
    return config.enabled && config.has_key;
}

// How the last test of each connection ended. A key that nobody has tried proves nothing.
export const useTests = create<Record<string, "passed" | "failed" | undefined>>(() => ({}));

export function useProviderState(provider: ProviderEntry | undefined): { label: string; tone: BadgeTone } {
    const isOffline = useShell(({ offlineMode }) => offlineMode);
    const test = useTests((tests) => provider && tests[provider.config.id]);
    if (!provider || !isReady(provider)) return { label: "Sin conectar", tone: "outline" };
    if (provider.key_refused) return { label: "Ha rechazado la clave", tone: "warn" };
    if (isOffline) return { label: "Sin conexión", tone: "outline" };
    if (test === "passed") return { label: "Conectado", tone: "ok" };
    if (test === "failed") return { label: "La última prueba ha fallado", tone: "warn" };
    return { label: "Con clave, sin probar", tone: "outline" };
}

export function useLacksCloudKey() {
    const cloud = findCloud(useProviders().data ?? []);
    return cloud?.config.has_key === false;
}
