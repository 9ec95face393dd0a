import type { Post } from "../../../app/model/results.ts";
import { outside } from "../../kit/outside.ts";
import { WebPicture } from "../../message/WebPicture.tsx";
import type { CardProps } from "../card-place.ts";
import { Frame } from "../parts/Frame.tsx";
import { compact } from "./counts.ts";
import styles from "./Posts.module.css";

/** What people wrote on a social site. */
export const PostsCard = ({ card: { title, source, items } }: CardProps<"posts">) => (
  <Frame label={title || "帖子"} className={styles.card}>
    {title && <b className={styles.title}>{title}</b>}
    <ul className={styles.posts}>
      {items.map((post, index) => (
        <PostRow key={index} post={post} />
      ))}
    </ul>
    {source && <small className={styles.source}>来源：{source}</small>}
  </Frame>
);

function PostRow({ post }: { post: Post }) {
  const { author, handle, avatar, text, time, url, image, likes, reposts, replies } = post;
  const name = author || `@${handle}`;
  const counts = [
    ["回复", replies],
    ["转发", reposts],
    ["喜欢", likes],
  ] as const;
  const body = (
    <>
      <span className={styles.face} aria-hidden="true">
        <WebPicture src={avatar}>
          {String.fromCodePoint((author || handle).codePointAt(0)!).toUpperCase()}
        </WebPicture>
      </span>
      <span className={styles.words}>
        <span className={styles.names}>
          <b>{name}</b>
          {author && handle && <small>@{handle}</small>}
          {time && <time>{time}</time>}
        </span>
        <span className={styles.text}>{text}</span>
        <WebPicture className={styles.picture} src={image} />
        {counts.some(([, count]) => count !== undefined) && (
          <span className={styles.counts}>
            {counts.map(
              ([label, count]) =>
                count !== undefined && (
                  <span key={label}>
                    {label} {compact(count)}
                  </span>
                ),
            )}
          </span>
        )}
      </span>
    </>
  );
  return <li>{url ? <a {...outside(url)}>{body}</a> : <div>{body}</div>}</li>;
}
