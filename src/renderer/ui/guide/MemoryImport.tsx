import { string } from "../../../shared/read.ts";
import { useStore } from "../../app/store/store.ts";
import { Button } from "../kit/Button.tsx";
import { Copy } from "../kit/Copy.tsx";
import { TextArea } from "../kit/Field.tsx";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./MemoryImport.module.css";

interface MemoryImportProps {
  onClose(): void;
  /** The memories are on their way to this Bot. */
  onSent(bot: string): void;
}

/** Begins the message that brings memories. */
const memoryMark = "【导入记忆】";

const memoryPrompt =
  "请把你记得的关于我的所有信息都列出来：我的名字和怎么称呼我、所在地和时区、语言、工作和职位、公司和项目、家人和重要的人、兴趣、日常习惯、各种偏好（写作风格、格式、语气、饮食、出行等）、我要求你一直遵守的规则，以及我最近在做的事。每条一行，按类别分组，不要遗漏，也不要加评论。只写你确实记得的内容。";

/** Brings along what another assistant knows of the person. */
export function MemoryImport({ onClose, onSent }: MemoryImportProps) {
  const [target, store] = useStore(
    ({ bots, defaultId }) => bots.find(({ id }) => id === defaultId) ?? bots.find(({ room }) => !room),
  );
  const [text, setText, forget] = useWords("memories", "", string);
  const name = target?.name ?? "主 Bot";

  const hand = () => {
    if (!target) return;
    void store.send(target.id, `${memoryMark}\n${text.trim()}`);
    forget();
    onSent(target.id);
  };
  return (
    <Sheet label="将记忆导入 Halvex Bot" onClose={onClose}>
      <SheetFrame width={520} className={styles.sheet}>
        <header>
          <h1>将记忆导入 Halvex Bot</h1>
          <CloseButton />
        </header>
        <p>把 ChatGPT、Claude 这类助手记得的关于你的事带过来，{name} 会分好类记下，密码、卡号这类不会存。</p>
        <h2>1. 在那个助手里发这段话</h2>
        <p className={styles.prompt}>{memoryPrompt}</p>
        <Copy size={28} text={memoryPrompt}>
          拷贝这段话
        </Copy>
        <h2>2. 把它的回答整段粘贴到下面</h2>
        <TextArea
          rows={7}
          value={text}
          aria-label="它的回答"
          placeholder="在此粘贴你的记忆详情"
          onChange={({ target: field }) => setText(field.value)}
        />
        <footer>
          <CloseButton>取消</CloseButton>
          <Button tone="main" disabled={!target || !text.trim()} onClick={hand}>
            交给 {name}
          </Button>
        </footer>
      </SheetFrame>
    </Sheet>
  );
}
