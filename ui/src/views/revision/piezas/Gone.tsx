import { Empty } from "../../../kit/Page";

// For what an old link leads to.
export function Gone({ title }: { title: string }) {
    return <Empty icon="shieldCheck" title={title} body="Se ha eliminado. Elige otra cosa en la lista." />;
}
