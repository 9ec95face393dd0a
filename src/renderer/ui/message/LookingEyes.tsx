import styles from "./LookingEyes.module.css";

/** Two eyes that read along. */
export const LookingEyes = () => (
  <svg className={styles.eyes} width="20" height="16" viewBox="0 0 20 16" aria-hidden="true">
    {[5.5, 14.5].map((x) => (
      <g key={x} className={styles.lid}>
        <ellipse cx={x} cy="8" rx="3.9" ry="5.6" fill="#fff" stroke="#1b1d24" strokeWidth="1.1" />
        <g className={styles.pupil}>
          <ellipse cx={x} cy="8.6" rx="1.9" ry="2.6" fill="#1b1d24" />
          <circle cx={x + 0.7} cy="7.5" r="0.7" fill="#fff" />
        </g>
      </g>
    ))}
  </svg>
);
