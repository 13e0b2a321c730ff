export { lazyPage } from "../../ui/navigation/lazyPage.tsx";
