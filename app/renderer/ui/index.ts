// The component kit. Everything here takes its texts from the caller. The development server shows each part in all
// its states at /ui/gallery/gallery.html. Parts that only modules use are not listed here: module-runtime imports them
// from their own files.

export {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from './AlertDialog.tsx'
export { ApplicationMark } from './ApplicationMark.tsx'
export { AssistantDisc, type AssistantState } from './AssistantDisc.tsx'
export {
  Attachment,
  AttachmentAction,
  AttachmentActions,
  AttachmentContent,
  AttachmentDescription,
  AttachmentMedia,
  AttachmentTitle,
  AttachmentTrigger,
} from './Attachment.tsx'
export { Badge } from './Badge.tsx'
export {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from './Breadcrumb.tsx'
export { Button, type ButtonProps, buttonVariants } from './Button.tsx'
export { Calendar } from './Calendar.tsx'
export { Card, CardContent, CardDescription, CardHeader, CardTitle } from './Card.tsx'
export { Checkbox } from './Checkbox.tsx'
export { Chip } from './Chip.tsx'
export { Collapsible, CollapsibleContent, CollapsibleTrigger } from './Collapsible.tsx'
export {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandSeparator,
} from './Command.tsx'
export {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from './ContextMenu.tsx'
export { focusRing, focusRingInside } from './classes.ts'
export { cn } from './cn.ts'
export {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from './Dialog.tsx'
export { Drawer } from './Drawer.tsx'
export {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from './DropdownMenu.tsx'
export { DropLine } from './DropLine.tsx'
export { EmptyState } from './EmptyState.tsx'
export { ErrorState } from './ErrorState.tsx'
export { FilterButton } from './FilterButton.tsx'
export { FloatingBar } from './FloatingBar.tsx'
export { IconButton } from './IconButton.tsx'
export { Input } from './Input.tsx'
export { InputGroup, InputGroupInput } from './InputGroup.tsx'
export { Kbd } from './Kbd.tsx'
export { ListRow } from './ListRow.tsx'
export { NewDot } from './NewDot.tsx'
export { Notice } from './Notice.tsx'
export { Popover, PopoverContent, PopoverTrigger } from './Popover.tsx'
export { Progress } from './Progress.tsx'
export { RadioGroup, RadioItem } from './RadioGroup.tsx'
export { RenameField } from './RenameField.tsx'
export { ScreenHeader } from './ScreenHeader.tsx'
export { ScrollArea } from './ScrollArea.tsx'
export { SearchField } from './SearchField.tsx'
export { SegmentedControl } from './SegmentedControl.tsx'
export {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
} from './Select.tsx'
export { Separator } from './Separator.tsx'
export { Sheet, SheetClose, SheetContent } from './Sheet.tsx'
export { Sidebar, SidebarEntry, useSidebarOpen } from './Sidebar.tsx'
export { Skeleton, SkeletonRows } from './Skeleton.tsx'
export { Spinner } from './Spinner.tsx'
export { StatusRing } from './StatusRing.tsx'
export { Switch } from './Switch.tsx'
export { SwitchField } from './SwitchField.tsx'
export { RowReveal, TableRow } from './TableRow.tsx'
export { Tab, TabList, TabPanel, Tabs } from './Tabs.tsx'
export { Textarea } from './Textarea.tsx'
export { TextField } from './TextField.tsx'
export {
  Timeline,
  TimelineContent,
  TimelineDate,
  TimelineHeader,
  TimelineIndicator,
  TimelineItem,
  TimelineSeparator,
  TimelineTitle,
} from './Timeline.tsx'
export { Toaster } from './Toaster.tsx'
export { Hint, Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from './Tooltip.tsx'
export { Truncate } from './Truncate.tsx'
export { type TileKind, TypeTile } from './TypeTile.tsx'
