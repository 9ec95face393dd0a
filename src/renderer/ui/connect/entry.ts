/** Whether what the person typed is a code to join with; anything else names a cloud computer. */
export const isCode = (text: string): boolean =>
  /^(?:hx1:|(?:halvexbot|vezuzido|[a-z]{2}-pair):\/\/)/i.test(text);
