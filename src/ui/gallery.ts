// one file, so that its rules keep their order whichever view comes first
import "vant/lib/index.css";

export { showImagePreview } from "vant";
