import { useRef, useState } from "react";
import { fallbackLook, type Look } from "../../app/model/looks.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { usePhone } from "../kit/page.ts";
import { shrink } from "./days.ts";
import { LookPicker } from "./LookPicker.tsx";
import styles from "./Panel.module.css";
import { Problem } from "./Section.tsx";

interface LookEditorProps {
  id: string;
  look: Look;
  primary: boolean;
  onLook(look: Look): void;
}

/** Changes a Bot's figure, its colour or its photo. */
export function LookEditor({ id, look, primary, onLook }: LookEditorProps) {
  const { shape, color, photo } = look;
  const phone = usePhone();
  const [upload, setUpload] = useState(false);
  const { problem, act } = useActing();
  const picker = useRef<HTMLInputElement>(null);
  const take = (file?: File) => {
    if (file)
      void act(
        "photo",
        () => shrink(file),
        (content) => onLook({ shape, color, photo: content }),
      );
  };
  return (
    <div className={styles.dressing}>
      <div className={styles.modes}>
        <Button
          size={28}
          aria-pressed={!upload}
          tone={upload ? "bare" : "quiet"}
          onClick={() => setUpload(false)}
        >
          形状
        </Button>
        <Button
          size={28}
          aria-pressed={upload}
          tone={upload ? "quiet" : "bare"}
          onClick={() => setUpload(true)}
        >
          上传
        </Button>
        <Button size={28} tone="bare" onClick={() => onLook(fallbackLook(id, primary))}>
          {phone ? "重置为默认" : "重置"}
        </Button>
      </div>
      {upload ? (
        <>
          <Button size={28} icon="image" onClick={() => picker.current?.click()}>
            从相册或文件选择
          </Button>
          <input
            ref={picker}
            type="file"
            accept="image/*"
            hidden
            onChange={({ currentTarget }) => {
              take(currentTarget.files?.[0]);
              currentTarget.value = "";
            }}
          />
          {photo && (
            <Button size={28} tone="bare" onClick={() => onLook({ shape, color })}>
              去掉图片
            </Button>
          )}
          <p>会裁成正方形，存成一张 256 像素的小图。</p>
          <Problem text={problem} />
        </>
      ) : (
        <LookPicker
          shape={shape}
          color={color}
          brand={primary}
          onShape={(next) => onLook({ shape: next, color })}
          onColor={(next) => onLook({ shape, color: next })}
        />
      )}
    </div>
  );
}
