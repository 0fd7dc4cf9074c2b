export { Coins as Credit, ReceiptText as Bill, TicketPercent as Promo, Undo2 as Refund } from 'lucide-react'
