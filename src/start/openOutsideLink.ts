import { parseAppLink } from '@/app/links/AppLink';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { openAppLink } from './openAppLink';

/** The user's own pages: nobody else learns that he opens them, and they ask for nothing that a stranger could lead. */
const ownPages = /^\/(me_|convo_message_|convo_calling$)/;

/** Hosts of links to pages whose owner learns who was there. */
const toldHosts = ['user', 'convo'];

/**
 * Opens what another app or a website names. Any site can send the browser here: it gets neither the way into forms,
 * nor other websites, nor its readers' names from the visitors of a page.
 */
export async function openOutsideLink(text: string, isVip: boolean): Promise<void> {
  const link = parseAppLink(text);
  if (!link) {
    if (ownPages.test(text) && navigator.hasPage(text)) await openNamedRoute(text as '/me_setting_index');
  } else if (link.scheme === 'quonapp' && link.host + link.path !== 'club/create') {
    const isTold = toldHosts.includes(link.host) && link.query.size > 0;
    if (!isTold || (await wantsToBeSeen())) await openAppLink(link, isVip);
  }
}

const wantsToBeSeen = () => showConfirmDialog({ title: t('openLink'), content: t('openLinkHint') });
