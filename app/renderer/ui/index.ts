// The component kit. Everything here takes its texts from the caller. The development server shows each part in all
// its states at /ui/gallery/gallery.html.

export {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogMedia,
  AlertDialogOverlay,
  AlertDialogPortal,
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
  AttachmentGroup,
  AttachmentMedia,
  AttachmentTitle,
  AttachmentTrigger,
} from './Attachment.tsx'
export { Badge, badgeVariants } from './Badge.tsx'
export {
  Breadcrumb,
  BreadcrumbEllipsis,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from './Breadcrumb.tsx'
export { Button, type ButtonProps, buttonVariants } from './Button.tsx'
export { Calendar, type CalendarProps } from './Calendar.tsx'
export { Card, CardAction, CardContent, CardDescription, CardFooter, CardHeader, CardTitle } from './Card.tsx'
export { Checkbox, type CheckboxProps } from './Checkbox.tsx'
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
  ContextMenuCheckboxItem,
  ContextMenuContent,
  ContextMenuGroup,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuPortal,
  ContextMenuRadioGroup,
  ContextMenuRadioItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
} from './ContextMenu.tsx'
export { focusRing, focusRingInside } from './classes.ts'
export { cn } from './cn.ts'
export {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
  DialogTrigger,
} from './Dialog.tsx'
export { Drawer, type DrawerProps } from './Drawer.tsx'
export {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuPortal,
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
export { EmptyState, type EmptyStateProps } from './EmptyState.tsx'
export { ErrorState, type ErrorStateProps } from './ErrorState.tsx'
export { FilterButton, type FilterButtonProps } from './FilterButton.tsx'
export { FloatingBar } from './FloatingBar.tsx'
export { IconButton, type IconButtonProps } from './IconButton.tsx'
export { Input } from './Input.tsx'
export { InputGroup, InputGroupInput } from './InputGroup.tsx'
export { Kbd } from './Kbd.tsx'
export { ListRow, type ListRowProps } from './ListRow.tsx'
export { NewDot } from './NewDot.tsx'
export { Notice } from './Notice.tsx'
export { Popover, PopoverContent, PopoverTrigger } from './Popover.tsx'
export { Progress, ProgressIndicator, ProgressLabel, ProgressTrack, ProgressValue } from './Progress.tsx'
export { RadioGroup, RadioItem } from './RadioGroup.tsx'
export { RenameField, type RenameFieldProps } from './RenameField.tsx'
export { ScreenHeader } from './ScreenHeader.tsx'
export { ScrollArea, ScrollBar } from './ScrollArea.tsx'
export { SearchField, type SearchFieldProps } from './SearchField.tsx'
export { SegmentedControl, type SegmentedControlProps } from './SegmentedControl.tsx'
export {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectScrollDownButton,
  SelectScrollUpButton,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
} from './Select.tsx'
export { Separator } from './Separator.tsx'
export { Sheet, SheetClose, SheetContent, SheetTrigger } from './Sheet.tsx'
export { Sidebar, SidebarEntry, type SidebarEntryProps, type SidebarProps, useSidebarOpen } from './Sidebar.tsx'
export { Skeleton, SkeletonRows } from './Skeleton.tsx'
export { Spinner } from './Spinner.tsx'
export { StatusRing, type TopicStatus } from './StatusRing.tsx'
export { Switch } from './Switch.tsx'
export { RowReveal, TableRow } from './TableRow.tsx'
export { Tab, TabList, TabPanel, Tabs } from './Tabs.tsx'
export { Textarea } from './Textarea.tsx'
export { TextField, type TextFieldProps } from './TextField.tsx'
export {
  Timeline,
  TimelineContent,
  TimelineDate,
  TimelineHeader,
  TimelineIndicator,
  TimelineItem,
  type TimelineProps,
  TimelineSeparator,
  TimelineTitle,
} from './Timeline.tsx'
export { Toaster } from './Toaster.tsx'
export { Hint, Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from './Tooltip.tsx'
export { Truncate } from './Truncate.tsx'
export { type TileKind, TypeTile } from './TypeTile.tsx'
