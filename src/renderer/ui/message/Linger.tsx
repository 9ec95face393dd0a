/*
 * Keeps the last children on the page, inert, for 160 ms after show turns false, then drops them.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import styles from "./Linger.module.css";

interface LingerProps {
  show: boolean;
  children: ReactNode;
}

const goneMs = 160;

/** Lets what it held fade out instead of vanishing. */
export function Linger({ show, children }: LingerProps) {
  const kept = useRef(children);
  const [gone, setGone] = useState(!show);
  if (show) kept.current = children;
  // Reset during the render, so that gone is already false when show next ends; otherwise the
  // second leaving would skip its fade.
  if (show && gone) setGone(false);
  useEffect(() => {
    if (show) return;
    const timer = setTimeout(() => {
      kept.current = undefined;
      setGone(true);
    }, goneMs);
    return () => clearTimeout(timer);
  }, [show]);
  if (show) return <div>{children}</div>;
  return gone ? null : (
    <div className={styles.leaving} inert>
      {kept.current}
    </div>
  );
}
