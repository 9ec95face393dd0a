export interface TemplateOfferProps {
  code: string;
  onClose(): void;
}

/** Asks whether a Bot that somebody shared is to be installed. */
export function TemplateOffer(_: TemplateOfferProps) {
  return null;
}
