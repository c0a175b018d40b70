import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

/** Stands where no subsystem has brought a page. */
export default function EmptyTab() {
  return <EmptyPlaceholder />;
}
