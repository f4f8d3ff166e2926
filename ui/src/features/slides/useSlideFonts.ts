import { useQuery } from "@tanstack/react-query";
import { loadSlideFonts } from "./fonts";

// For Loaded, which waits for them.
export function useSlideFonts() {
    const { data, isError, refetch } = useQuery({
        queryKey: ["slide fonts"],
        queryFn: loadSlideFonts,
        staleTime: Infinity,
        gcTime: Infinity,
        retry: false,
    });
    const error = isError
        ? {
              message: "No se han podido cargar las tipografías de las láminas.",
              recovery: "Reinicia la aplicación. Si persiste, reinstálala: faltan recursos empaquetados.",
          }
        : null;
    return { data, error, refetch };
}
