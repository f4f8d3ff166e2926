import type { HomeView } from "../../api/contracts";

// What every block of the page gets.
export type BlockProps = { home: HomeView };
