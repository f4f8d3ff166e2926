import { Link } from "react-router";
import { useMethod } from "../../hooks/useMethod";
import { Icon } from "../../kit/Icon";

// Until the author has chosen his brand.
export function BrandHint() {
    const { data } = useMethod("brand.get", {}, { changes: ["brand_kit", "brand_profile"] });
    if (data?.saved !== false) return null;
    return (
        <p className="home-brand">
            <Icon name="frame" />
            <span>
                <strong>Tu marca.</strong> Elige paleta, tipografías y logotipo una vez y se aplicarán a tus
                láminas, rótulos y subtítulos.
            </span>
            <Link to="/marca">Crear mi marca</Link>
        </p>
    );
}
