const STYLE = `:root{color-scheme:light dark}body{max-width:320px;margin:18vh auto 0;padding:0 20px;font:13px/22px system-ui,sans-serif}
h1{font-size:20px;line-height:28px;font-weight:600}button{width:100%;height:36px;margin-top:12px;border:1px solid #8886;border-radius:10px;background:none;color:inherit;font:inherit;cursor:pointer}
button:first-of-type{border:0;background:#262a3d;color:#fff}`;

/** A page for somebody's browser, with nothing from elsewhere. Its title and content are markup. */
export const plainPage = (title: string, content: string, formsLeadTo = ""): Response =>
  new Response(
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title><style>${STYLE}</style><h1>${title}</h1>${content}</html>`,
    {
      headers: {
        "content-type": "text/html; charset=utf-8",
        "cache-control": "no-store",
        "content-security-policy": `default-src 'none'; style-src 'unsafe-inline'; form-action 'self' ${formsLeadTo}; frame-ancestors 'none'`,
      },
    },
  );
