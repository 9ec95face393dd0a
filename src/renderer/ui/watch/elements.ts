import { amount, many, shape, string } from "../../../shared/read.ts";
import { isField, isSecretField } from "../../../shared/secret-field.ts";
import { oneLine, quotable } from "../../../shared/visible.ts";

/** A part of the Bot's page that one can press or fill, in the page's own pixels. */
const readAnnotation = shape({
  role: string,
  name: string,
  box: shape({ x: amount, y: amount, width: amount, height: amount }),
});

export type Annotation = ReturnType<typeof readAnnotation>;
type Box = Annotation["box"];

const roles: Record<string, string> = {
  button: "按钮",
  link: "链接",
  textbox: "输入框",
  searchbox: "搜索框",
  combobox: "下拉框",
  checkbox: "勾选框",
  radio: "单选项",
  tab: "标签页",
  menuitem: "菜单项",
  option: "选项",
  switch: "开关",
  img: "图片",
  heading: "标题",
};

export const keyName = {
  Enter: "回车",
  Tab: "Tab",
  Backspace: "退格",
  Escape: "Esc",
  PageDown: "往下翻",
  PageUp: "往上翻",
};

export type PageKey = keyof typeof keyName;

export const readAnnotations = many(readAnnotation);

/** Words for the element; none where neither its kind nor its name says anything. */
export function describe({ role, name }: Annotation): string | undefined {
  const kind = Object.hasOwn(roles, role) ? roles[role] : "";
  const called = quotable([...oneLine(name).trim().replace(/\s+/g, " ")].slice(0, 40).join(""));
  if (called) return `「${called}」${kind}`;
  return kind ? `一个${kind}` : undefined;
}

/** A field whose name is known, and says nothing of the kind. */
export const isOpenField = (element?: Annotation): boolean =>
  element !== undefined && isField(element) && element.name.trim() !== "" && !isSecretField(element);

/** The smallest element under the point. */
export function hit(annotations: readonly Annotation[], x: number, y: number): Annotation | undefined {
  const under = annotations.filter(
    ({ box }) => x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height,
  );
  const area = ({ box }: Annotation) => box.width * box.height;
  return under.reduce<Annotation | undefined>(
    (least, one) => (least && area(least) <= area(one) ? least : one),
    undefined,
  );
}

/** Where on the page a point of the picture lies, from 0 to 1; none beside the picture, which fits whole into its box. */
export function contentPoint(
  point: { x: number; y: number },
  box: Box,
  picture: { width: number; height: number },
): { fx: number; fy: number } | undefined {
  const ratio = picture.width && picture.height ? picture.width / picture.height : box.width / box.height;
  const width = Math.min(box.width, box.height * ratio);
  const height = width / ratio;
  const fx = (point.x - box.x - (box.width - width) / 2) / width;
  const fy = (point.y - box.y - (box.height - height) / 2) / height;
  return fx >= 0 && fx <= 1 && fy >= 0 && fy <= 1 ? { fx, fy } : undefined;
}
