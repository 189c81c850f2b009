export interface QualityState {
  showQosSummaryModal: boolean;
  qosSummaryReport: string;
  qosSummaryHtml: string;
  qosSummaryCallid: string;
  qosSummaryTraceUrl: string;
}

export const qualityStateOfAccount = (): QualityState => ({
  showQosSummaryModal: false,
  qosSummaryReport: '',
  qosSummaryHtml: '',
  qosSummaryCallid: '',
  qosSummaryTraceUrl: '',
});
