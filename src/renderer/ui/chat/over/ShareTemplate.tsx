import { Confirm } from "../../kit/Confirm.tsx";
import { useView } from "../view.ts";

const request =
  "我想把你分享成一个模板。先检查一下你的 AGENTS.md 和 SOUL.md：里面有只属于我的东西（名字、公司、联系方式、私事）就改成通用的说法，改之前给我看；然后用 ui__card 出一张 publish 卡（bot 写你自己的 id），我来点发布。";

/** Has the Bot prepare a template of itself. */
export function ShareTemplate({ onClose }: { onClose(): void }) {
  const view = useView();
  const share = () => {
    onClose();
    view.send(request);
  };
  return (
    <Confirm title="分享为模板？" action="继续" onConfirm={share} onCancel={onClose}>
      它会先把说明和人设里只属于你的内容改成通用的说法（改之前给你看），再出一张发布卡；你点「发布」才会上传、得到分享链接。模板带说明、人设、例行和学会的技能，不带对话、记忆和连接的应用。
    </Confirm>
  );
}
