/**
 * Shows a text that holds markup. Only the program's own texts may: what comes from other people is escaped before it
 * enters one (`escapeHtml`), since even a harmless picture tells its server who looks at it.
 */
import DOMPurify from 'dompurify';
import { createElement, useMemo } from 'react';

interface Props {
  readonly html: string;
  readonly tag?: string;
  readonly className?: string;
}

export function MivraHtmlRenderer({ html, tag = 'div', className }: Props) {
  const clean = useMemo(
    () => DOMPurify.sanitize(html, { USE_PROFILES: { html: true }, FORBID_ATTR: ['script'] }),
    [html],
  );
  return createElement(tag, { className, dangerouslySetInnerHTML: { __html: clean } });
}
