// The gallery's page of dialogs, menus and notices. Each button opens one.

import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
  Badge,
  Button,
  Calendar,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  Drawer,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  IconButton,
  Popover,
  PopoverContent,
  PopoverTrigger,
} from '../index.ts'
import { Cards, Steps, Writing } from './Pieces.tsx'
import { Section } from './Section.tsx'
import { type Language, useText } from './text.ts'

/**
 * Gathers what opens above the page behind one row of triggers, with larger pieces in three
 * columns below. The dialogs, menus and popover are opened by their own triggers and keep their
 * own open state. The drawer is steered from here, and the notices are sent by a plain function
 * call.
 */
export function Overlays() {
  const t = useText()
  // The button that opens the drawer stands outside it, so the state has to live here. Both the
  // drawer's own requests to close and its close button end in `setDrawer`.
  const [drawer, setDrawer] = useState(false)
  // The triggers pass their button through `render`, so that the button itself becomes the trigger
  // and no second button is wrapped around it.
  return (
    <div className="flex flex-col gap-5 px-gutter py-6">
      <Section title={t('点开看', 'Open them')}>
        <div className="flex flex-wrap gap-2">
          <Question />
          <Form />
          <Menu />
          <Popover>
            <PopoverTrigger render={<Button variant="outline">{t('日历', 'Calendar')}</Button>} />
            <PopoverContent className="w-auto p-3">
              <Month />
            </PopoverContent>
          </Popover>
          <Button variant="outline" onClick={() => setDrawer(true)}>
            {t('侧面板', 'Drawer')}
          </Button>
          <Drawer open={drawer} onOpenChange={setDrawer} overlay={false}>
            <DialogTitle>{t('地图', 'Map')}</DialogTitle>
            <Button variant="outline" className="self-start" onClick={() => setDrawer(false)}>
              {t('关闭', 'Close')}
            </Button>
          </Drawer>
          <Button variant="outline" onClick={() => showNotices(t)}>
            {t('通知', 'Notices')}
          </Button>
          <ContextMenu>
            <ContextMenuTrigger className="grid h-8 place-items-center rounded-control border border-line-2 border-dashed px-3">
              {t('在这里右击', 'Right-click here')}
            </ContextMenuTrigger>
            <ContextMenuContent>
              <ContextMenuItem>{t('重命名', 'Rename')}</ContextMenuItem>
              <ContextMenuItem disabled>{t('全部标记已看', 'Mark all as seen')}</ContextMenuItem>
              <ContextMenuSeparator />
              <ContextMenuItem variant="destructive">{t('删除分类', 'Delete folder')}</ContextMenuItem>
              <ContextMenuLabel>
                {t('其中的订阅源会回到「未分类」', 'Its feeds will move to Uncategorized')}
              </ContextMenuLabel>
            </ContextMenuContent>
          </ContextMenu>
        </div>
      </Section>
      <div className="grid gap-7 min-[1000px]:grid-cols-3">
        <Section title={t('卡片与附件', 'Cards and attachments')}>
          <Cards />
        </Section>
        <Section title={t('时间线', 'Timeline')}>
          <Steps />
        </Section>
        <Section title={t('搜索与改名', 'Search and rename')}>
          <Writing />
        </Section>
      </div>
    </div>
  )
}

/**
 * Takes `t` as an argument because it runs on a click, and hooks may only be called while a
 * component renders. Sonner shows the notices in whatever Toaster is mounted.
 */
function showNotices(t: ReturnType<typeof useText>) {
  // No id is given to any of these calls, so each click adds new notices instead of updating those
  // already open. The undo action does nothing except let its button be seen.
  toast.success(t('已放进「湖水为什么变绿」', 'Added to “Why lakes turn green”'), {
    action: { label: t('撤销', 'Undo'), onClick: () => {} },
  })
  toast.warning(t('1 个文件已在「全部资料」中', '1 file is already in your sources'))
  toast.error(t('导入失败，请重试', 'Import failed. Try again.'))
  toast.loading(t('正在转写…', 'Transcribing…'), { duration: 5000 })
}

/**
 * A question with a way out and a destructive answer. The action has no handler, so nothing is
 * deleted.
 */
function Question() {
  const t = useText()
  // The description is passed to `t` as whole sentences, not as pieces around the topic's name, so
  // each language keeps its own word order.
  return (
    <AlertDialog>
      <AlertDialogTrigger render={<Button variant="outline">{t('确认', 'Question')}</Button>} />
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t('删除这份资料？', 'Delete this source?')}</AlertDialogTitle>
          <AlertDialogDescription>
            {t(
              '还在主题「湖水为什么变绿」里，删除后会从这个主题里一起消失。删除后无法恢复。',
              'It is still in the topic “Why lakes turn green” and will disappear from there too. This cannot be undone.',
            )}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>{t('取消', 'Cancel')}</AlertDialogCancel>
          <AlertDialogAction variant="destructive">{t('删除资料', 'Delete')}</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

/**
 * A dialog with more content than fits, to show how the header and footer behave around a long
 * body.
 */
function Form() {
  const t = useText()
  // The 24 lines are 40 px high each, 960 px in all. `dialogPopup` limits a dialog to the window's
  // height less 32 px, so in a window of 800 px it gets at most 768 px and the lines must scroll.
  // The index starts at 0, hence the + 1; the number also keeps the keys distinct.
  return (
    <Dialog>
      <DialogTrigger render={<Button variant="outline">{t('表单', 'Form')}</Button>} />
      <DialogContent size="wide" closeLabel={t('关闭', 'Close')}>
        <DialogHeader>
          <DialogTitle>{t('API 设置', 'API settings')}</DialogTitle>
          <DialogDescription>{t('key 只存在本机。', 'Keys stay on this device.')}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {Array.from({ length: 24 }, (_, line) => `${t('第', 'Line ')}${line + 1}`).map((line) => (
            <p key={line} className="flex h-10 items-center gap-2">
              {line} <Badge>{t('必填', 'Required')}</Badge>
            </p>
          ))}
        </DialogBody>
        <DialogFooter divided>
          <Button variant="outline">{t('取消', 'Cancel')}</Button>
          <Button>{t('保存', 'Save')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Covers the kinds of menu row: a checkbox, a submenu, a row with a shortcut and a destructive
 * one.
 */
function Menu() {
  const t = useText()
  // The checkbox row is controlled, so its tick changes only because `setPinned` stores the new
  // value.
  const [pinned, setPinned] = useState(true)
  // The submenu's trigger and content sit in a DropdownMenuSub of their own, which ties them to
  // each other and not to the outer menu. The F2 is only text; no key is handled here.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        render={
          <IconButton label={t('更多', 'More')}>
            <Ellipsis />
          </IconButton>
        }
      />
      <DropdownMenuContent>
        <DropdownMenuCheckboxItem checked={pinned} onCheckedChange={setPinned}>
          {t('固定到侧栏', 'Pin to sidebar')}
        </DropdownMenuCheckboxItem>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>{t('研究状态', 'Research status')}</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuItem>{t('研究中', 'In progress')}</DropdownMenuItem>
            <DropdownMenuItem>{t('待研究', 'To research')}</DropdownMenuItem>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuItem>
          {t('重命名主题', 'Rename topic')}
          <DropdownMenuShortcut>F2</DropdownMenuShortcut>
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive">{t('删除主题', 'Delete topic')}</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function Month() {
  const t = useText()
  // Months count from 0, so 11 is December and the first choice is 26 December 2026. The type
  // allows `undefined` for the case that no day is selected.
  const [day, setDay] = useState<Date | undefined>(new Date(2026, 11, 26))
  // `t` picks the language code here just as it picks texts, so the calendar follows the page's
  // language. The 26th is both marked and selected, which shows the two looks on one day, while
  // the 24th is only marked. `after` leaves out its own date: the 27th can still be chosen, and
  // the 28th is the first disabled day.
  return (
    <Calendar
      mode="single"
      language={t('zh', 'en') as Language}
      selected={day}
      onSelect={setDay}
      defaultMonth={day}
      marked={[new Date(2026, 11, 24), new Date(2026, 11, 26)]}
      disabled={{ after: new Date(2026, 11, 27) }}
    />
  )
}
