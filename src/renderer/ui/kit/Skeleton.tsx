export interface SkeletonBarProps {
  /** Pixels, or a share such as "58%". */
  width: number | string;
  height?: number;
  className?: string;
}

export function SkeletonBar({ width, height = 10, className }: SkeletonBarProps) {
  return <span className={className} style={{ width, height }} />;
}

export interface SkeletonRowsProps {
  count?: number;
  icon?: boolean;
  lines?: 1 | 2;
  label?: string;
}

/** What stands where rows are still being read. */
export function SkeletonRows({ label = "正在读取" }: SkeletonRowsProps) {
  return <div role="status" aria-label={label} />;
}
