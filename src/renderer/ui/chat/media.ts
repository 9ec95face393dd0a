import { prepare } from "../../app/page/attach.ts";
import type { PreviewSource } from "../../app/store/state.ts";
import { accessOf } from "../message/access.ts";
import { assetUrl } from "../message/media.ts";
import { mimeOf, pictureName } from "../message/names.ts";
import { type MediaItem, visualsOf } from "../message/visuals.ts";
import { reactionKey } from "../../app/page/reactions.ts";
import { assetsOf } from "./Message.tsx";
import type { View, ViewState } from "./view.ts";
