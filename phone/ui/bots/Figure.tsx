/*
 * Lets a person pick a shape and colour or upload a photo, and reports each choice as a whole new
 * look through onLook. It keeps only the open tab itself, so the picture changes once the parent
 * passes the new look back. Photos go through shrink first, and its failures reach the parent
 * through onProblem.
 */
import { useRef, useState } from "react";
import { fallbackLook, type Look } from "../../../src/renderer/app/model/looks.ts";
import { shrink } from "../../../src/renderer/ui/bots/days.ts";
import { LookPicker } from "../../../src/renderer/ui/bots/LookPicker.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Button, WordButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Group } from "../../../src/renderer/ui/kit/Settings.tsx";
import { messageOf } from "../../../src/shared/scrub.ts";
import { LinkRow } from "../kit/LinkRow.tsx";
import styles from "./Profile.module.css";

export interface FigureProps {
  id: string;
  look: Look;
  primary: boolean;
  onLook(look: Look): void;
  onProblem(problem: string): void;
}

/** Chooses a Bot's figure and colour, or a photo. */
export function Figure({ id, look, primary, onLook, onProblem }: FigureProps) {
  const { shape, color, photo } = look;
  const [tab, setTab] = useState<"形状" | "上传">("形状");
  // The file input is hidden, and the row in the upload tab opens it by a click through this ref.
  const picker = useRef<HTMLInputElement>(null);
  const take = (file?: File) => {
    if (!file) return;
    // Clears the message of an earlier failure before the new attempt.
    onProblem("");
    // The shape and colour are kept beside the photo, so taking the photo away brings the figure
    // back.
    shrink(file).then(
      (taken) => onLook({ shape, color, photo: taken }),
      (error) => onProblem(messageOf(error)),
    );
  };
  // Picking a shape or colour leaves photo out of the new look, which removes it. From shape A,
  // colour B and a photo, choosing shape C reports just C and B.
  return (
    <div className={styles.groups}>
      <div className={styles.tabs}>
        {(["形状", "上传"] as const).map((one) => (
          <Button
            key={one}
            size={36}
            tone={one === tab ? "quiet" : "bare"}
            aria-pressed={one === tab}
            onClick={() => setTab(one)}
          >
            {one}
          </Button>
        ))}
      </div>
      <div className={styles.top}>
        <Avatar look={look} size={120} />
        {tab === "形状" && (
          <>
            <LookPicker
              shape={shape}
              color={color}
              brand={primary}
              onShape={(next) => onLook({ shape: next, color })}
              onColor={(next) => onLook({ shape, color: next })}
            />
            <WordButton onClick={() => onLook(fallbackLook(id, primary))}>重置为默认</WordButton>
          </>
        )}
      </div>
      {tab === "上传" && (
        <Group note="会裁成正方形，存成一张 256 像素的小图。">
          <LinkRow icon="image" title="从相册或文件选择" onClick={() => picker.current?.click()} />
          {photo && <LinkRow icon="trash" title="去掉图片" danger onClick={() => onLook({ shape, color })} />}
        </Group>
      )}
      <input
        ref={picker}
        type="file"
        accept="image/*"
        hidden
        onChange={({ currentTarget }) => {
          take(currentTarget.files?.[0]);
          // Emptied so that choosing the same file again still fires a change event. The file has
          // to be taken first, as this clears the list.
          currentTarget.value = "";
        }}
      />
    </div>
  );
}
